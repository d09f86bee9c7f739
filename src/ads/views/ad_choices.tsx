import { platform } from "../../platform/index.ts";
import { InfoIcon, pick } from "../../ui_kit/index.ts";
import "./ad_choices.css";

const iconSize = 18;

/** The mark that leads to what the network says of this ad; without an address it is only the mark. */
export function AdChoices({ address }: { readonly address: string }) {
  const mark = <InfoIcon size={iconSize} aria-hidden="true" />;
  if (!address) return <span class="ad-choices">{mark}</span>;
  const name = pick("Sobre este anuncio", "About this ad");
  return (
    <button
      type="button"
      class="ad-choices"
      aria-label={name}
      title={name}
      onClick={() => void platform().sharing.openOutside(address)}
    >
      {mark}
    </button>
  );
}
