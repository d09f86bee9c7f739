import type { LineWatch } from "../../src/shared/line_watch.ts";

export interface ChannelSettings {
  readonly deviceKind: "phone" | "tv";
  /** The public download folder; default: the one that the user's other programs use. */
  readonly downloadFolder?: string;
  /** Where the user may choose folders and files; default: the home folder and connected drives. */
  readonly userFolders?: readonly string[];
  /** Whoever sends push messages signs them with this key. Without it, or without a port, there is no push. */
  readonly pushKey?: string;
  readonly pushPort?: number;
  /** False: the application may not install updates. Default: true. */
  readonly updatesAllowed?: boolean;
  /** Where new versions are announced, and the key that checks it. Without them none is installed. */
  readonly updateUrl?: string;
  readonly updatePublicKey?: string;
  /** The owner's own ads; none without it. */
  readonly ads?: unknown;
}

export interface ChannelOptions {
  readonly dataDir: string;
  readonly settings: ChannelSettings;
  /** Default: one that never goes. */
  readonly line?: LineWatch;
  log(line: string): void;
  /** The page ended the application. */
  onExit?(status: number): void;
}
