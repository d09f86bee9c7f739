/** Gives an address outside the film's own place the path under which the receiver asks for it. */
export type Place = (address: string) => string;

const letters: Readonly<Record<string, string>> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };
/** They lead somewhere else than what is played. */
const notForReceivers = /<(Location|PatchLocation)\b[^>]*>[^<]*<\/\1\s*>/g;
const baseElement = /(<BaseURL\b[^>]*>)([^<]*)(<\/BaseURL\s*>)/g;
const addressAttribute =
  /(\s(?:media|initialization|index|sourceURL|bitstreamSwitching|xlink:href)\s*=\s*)(?:"([^"]*)"|'([^']*)')/g;

/**
 * Has everything that a manifest names asked for here. Most addresses are relative to a base, so that only bases and whole
 * addresses are written anew; templates in them stay.
 */
export function manifestForReceiver(text: string, base: string, place: Place): string {
  const whole = text.replace(notForReceivers, "");
  const firstPeriod = whole.search(/<Period[\s>]/);
  if (firstPeriod < 0) return whole;
  let hasBase = false;
  const head = whole.slice(0, firstPeriod).replace(baseElement, (_, open, address, close) => {
    hasBase = true;
    return open + escaped(place(new URL(unescaped(address).trim(), base).href)) + close;
  });
  const ownBase = hasBase ? "" : `<BaseURL>${escaped(place(new URL(".", base).href))}</BaseURL>`;
  const here = (address: string) => {
    const plain = unescaped(address).trim();
    return /^(https?:)?\//i.test(plain) ? escaped(placeOfTemplate(plain, base, place)) : address;
  };
  const body = whole
    .slice(firstPeriod)
    .replace(baseElement, (_, open, address, close) => open + here(address) + close)
    .replace(addressAttribute, (_, name, double, single) => `${name}"${here(double ?? single)}"`);
  return head + ownBase + body;
}

/** "$Number%05d$" must stay as it is. */
function placeOfTemplate(address: string, base: string, place: Place): string {
  const variables: string[] = [];
  const plain = address.replace(/\$[^$]*\$/g, (variable) => `lumora-variable-${variables.push(variable) - 1}-`);
  return place(new URL(plain, base).href).replace(/lumora-variable-(\d+)-/g, (_, index) => variables[Number(index)]!);
}

function unescaped(text: string): string {
  return text.replace(/&(\w+);/g, (whole, name) => (Object.hasOwn(letters, name) ? letters[name]! : whole));
}

function escaped(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");
}
