/** A line of the developer log; 800 is ordinary, 1000 an error. */
export interface LogLine {
  readonly text: string;
  readonly name: string;
  readonly level: number;
}

let sink: ((line: LogLine) => void) | null = ({ text, name, level }) => {
  const line = name ? `[${name}] ${text}` : text;
  if (level >= 1000) console.error(line);
  else console.debug(line);
};

/** Null silences the log. */
export function setLogSink(next: typeof sink): void {
  sink = next;
}

/** Never give it headers, cookies or the query of an address. */
export function log(text: string, { name = "", level = 800 } = {}): void {
  sink?.({ text, name, level });
}

export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
