import type { ComponentChildren } from "preact";
import { platform } from "../../../platform/index.ts";
import { AppImage, countryFlag } from "../../../ui_kit/index.ts";
import { linkAddress } from "../link_address.ts";
import "./info_row.css";

interface InfoRowProps {
  /** The label; after a "|" may follow how the value is shown: "link", "flags" or "imgs". */
  readonly label: string;
  /** Null: no row. */
  readonly value: string | null | undefined;
  /** Country codes, one for each part of the value between commas. */
  readonly flags?: readonly string[];
  /** In place of the value's text. */
  readonly children?: ComponentChildren;
}

export function InfoRow({ label: specification, value, flags, children }: InfoRowProps) {
  // Site data sometimes hold the word in place of the value.
  if (value === null || value === undefined || value === "null") return null;
  if (!children && !value.trim()) return null;
  const [label, kind] = specification.split("|");
  return (
    <div class="info-row">
      <dt class="info-row__label">{label}</dt>
      <dd class="info-row__value">{children ?? <Value value={value} kind={kind} flags={flags} />}</dd>
    </div>
  );
}

/** Keeps the room of a row that is about to come. */
export function InfoRowSkeleton() {
  return (
    <div class="info-row" aria-hidden="true">
      <dt class="skeleton skeleton--text" />
      <dd class="skeleton skeleton--text info-row__value" />
    </div>
  );
}

function Value({ value, kind, flags }: { value: string; kind: string | undefined; flags?: readonly string[] }) {
  const parts = value.split(",").map((part) => part.trim());
  if (kind === "link") return <Link text={value} />;
  if (kind === "imgs") {
    return (
      <span class="info-row__pictures">
        {parts.filter(Boolean).map((address) => (
          <AppImage key={address} src={address} fit="contain" style={{ width: "15px", height: "15px" }} />
        ))}
      </span>
    );
  }
  const codes = kind === "flags" ? parts : (flags ?? []);
  if (codes.length === 0) return value;
  return codes.map((code, index) => (
    <span key={index} class="info-row__country">
      {countryFlag(code, 14)}
      {parts[index]}
    </span>
  ));
}

function Link({ text }: { readonly text: string }) {
  const address = linkAddress(text);
  if (!address) return text;
  return (
    <button type="button" class="info-row__link" onClick={() => void platform().sharing.openOutside(address)}>
      {text}
    </button>
  );
}
