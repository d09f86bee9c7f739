/** What stays the same while the application runs. */
export interface ApplicationFacts {
  readonly directories: Directories;
  readonly device: Device;
  readonly package: PackageFacts;
  /** No other page was served since the host was started. */
  readonly isFirstPage: boolean;
}

/** Absolute paths in the host's file system, without a slash at the end. */
export interface Directories {
  readonly support: string;
  readonly documents: string;
  readonly cache: string;
  readonly temporary: string;
}

export interface Device {
  /** The host's setting, which the native-utilities channel answers too. */
  readonly isLowRam: boolean;
  readonly ramMegabytes: number;
  /** Names of system features, such as "android.software.leanback" on a TV device. */
  readonly features: readonly string[];
  readonly apiLevel: number;
  readonly systemVersion: string;
  /** Whether the application's files lie on the device that shows it: others in the home open it from afar. */
  readonly hasFiles: boolean;
  /** Language tag such as "es-ES". */
  readonly locale: string;
  /** What the platform's browser calls itself to servers. */
  readonly userAgent: string;
}

export interface PackageFacts {
  readonly versionName: string;
  readonly versionCode: number;
  readonly packageName: string;
  readonly displayName: string;
}

export interface Licence {
  readonly name: string;
  readonly version: string;
  readonly licence: string;
  readonly text: string;
}

export type ApplicationCalls = {
  facts: { args: null; result: ApplicationFacts };
  licences: { args: null; result: readonly Licence[] };
  /** For the terminal. Without headers, cookies and the queries of addresses. */
  noteEngineFault: { args: { text: string }; result: null };
  stopCore: { args: null; result: null };
  exit: { args: { status: number }; result: null };
};

export type ApplicationNoticeCalls = {
  /** Another page is about to take the host over; ends when everything is stored. */
  handOver: { args: null; result: null };
};
