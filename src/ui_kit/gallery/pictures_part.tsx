/*
 * Shows the media cards in their different forms, fed with sample items: rows, a loading row
 * without items, a cast skeleton, flags, badges and a grid that is part of the page. Tapping a
 * title or an episode shows its name as a toast. Each grid has a viewKey of its own, also where
 * two of them share the same items.
 */
import { AppImage, CastSkeletonRow, countryFlag, MediaGrid, pick, RoundedCard, showToast } from "../index.ts";
import { Example } from "./controls_part.tsx";
import { sampleEpisodes, sampleTitles } from "./samples.ts";

/**
 * Of these 60, the ones at 7, 18, 29, 40 and 51 have a poster that can't be drawn, so the failed
 * state shows up among the others. Both the first row and the last grid use this array.
 */
const titles = sampleTitles(60);
/**
 * There are 12 different stills, so each one appears twice.
 */
const episodes = sampleEpisodes(24);
/**
 * Each name is a file name without its ending, and also serves as key and alternative text.
 */
const badges = ["logo_v2", "tmdb", "rotten", "filmaffinity", "trakt", "imdb"];

export function PicturesPart() {
  const open = ({ title }: { title: string }) => showToast(title);
  return (
    <div class="gallery">
      <Example title={pick("Tendencias", "Trending")} wide>
        <MediaGrid form="row" viewKey="trending" items={titles} onItem={open} onLongPress={() => showToast("…")} />
      </Example>
      <Example title={pick("Episodios", "Episodes")} wide>
        <MediaGrid form="row" viewKey="episodes" items={episodes} onItem={open} />
      </Example>
      <Example title={pick("Cargando", "Loading")} wide>
        <MediaGrid form="row" viewKey="loading" items={[]} isLoading />
      </Example>
      <Example title={pick("Reparto", "Cast")}>
        <CastSkeletonRow />
      </Example>
      <Example title={pick("Países y sitios", "Countries and sites")}>
        {["ES", "us", "mx", "jp", "zz"].map((code) => countryFlag(code, 24))}
        {badges.map((name) => (
          <img key={name} src={`/assets/images/${name}.png`} width={32} height={32} alt={name} />
        ))}
        <RoundedCard onTap={() => {}} label="Bahía" style={{ width: "220px", height: "124px" }}>
          <AppImage src="/wide-3.jpg" />
        </RoundedCard>
      </Example>
      <Example title={pick("Más títulos", "More titles")}>
        <div style={{ width: "100%" }}>
          <MediaGrid form="sliver" viewKey="more" items={titles} onItem={open} />
        </div>
      </Example>
    </div>
  );
}
