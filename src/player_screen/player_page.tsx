import { useSignalEffect } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import { backPriority } from "../navigation/navigator.ts";
import { usePage } from "../navigation/page_stack.tsx";
import { find } from "../services/registry.ts";
import { BackIcon, ErrorIcon, PillButton, ProgressRing, pick, RefreshIcon } from "../ui_kit/index.ts";
import type { PlayerPageArguments } from "./open_player_page.ts";
import { TitlePlayback } from "./title_playback.ts";
import "./player_page.css";

/** Hands a title to the native player, and waits behind it. */
export function PlayerPage() {
  const page = usePage();
  const args = page.arguments as PlayerPageArguments | null;
  const options = find("mediaOptionsController");
  const [playback] = useState(() => {
    // After a reload the title is all that is left
    if (options.options.value.length === 0 && args?.itemBox) {
      options.setNowPlaying(args.itemBox);
      options.requestPlayOptions();
    }
    return new TitlePlayback(page.key);
  });
  const first = args?.indexSelectedPlayOpt ?? 0;

  useEffect(() => {
    void playback.start(first);
    const stopBack = find("navigator").onBack({
      name: "player",
      priority: backPriority.player,
      handle() {
        if (!page.isFront.value) return false;
        void playback.close();
        return true;
      },
    });
    return () => {
      stopBack();
      if (!playback.isOver.value) void playback.close();
    };
  }, []);
  useSignalEffect(() => {
    if (playback.isOver.value) page.close();
  });

  const title = options.item?.title ?? options.options.value[first]?.title;
  return (
    <main class="player-page" data-autofocus>
      {playback.failure.value !== null ? (
        <>
          <ErrorIcon size={44} aria-hidden="true" />
          <h1>{pick("No se puede reproducir el video", "Video can't be played")}</h1>
          <p>{playback.failure.value}</p>
          <div class="player-page__buttons">
            <PillButton icon={RefreshIcon} label={pick("Reintentar", "Retry")} onTap={() => playback.tryFrom(0)} />
            <PillButton icon={BackIcon} label={pick("Volver", "Back")} onTap={() => void playback.close()} />
          </div>
        </>
      ) : (
        <>
          <ProgressRing size={56} />
          <p>{title}</p>
        </>
      )}
    </main>
  );
}
