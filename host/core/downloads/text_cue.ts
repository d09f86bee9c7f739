export interface TextCue {
  readonly startMs: number;
  readonly endMs: number;
  readonly text: string;
}
