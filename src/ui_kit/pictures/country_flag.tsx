import { px } from "../pixels.ts";
import { flagCodes } from "./flag_codes.ts";

/** Of a country code in any letter case; a grey flag for an unknown one. */
export function countryFlag(code: string, height: number) {
  const known = flagCodes.has(code.toLowerCase()) ? code.toLowerCase() : "xx";
  return (
    <img
      class="country-flag"
      src={`/assets/svgs/flags/countries/country_${known}.svg`}
      style={{ height: px(height), width: px(height * 1.5), borderRadius: px(Math.max(2, height / 8)), flex: "none" }}
      alt={code.toUpperCase()}
      loading="lazy"
      decoding="async"
    />
  );
}
