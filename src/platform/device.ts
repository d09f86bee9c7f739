export interface Device {
  /** The host's setting, which the native-utilities channel answers too. */
  readonly isLowRam: boolean;
  readonly ramMegabytes: number;
  /** Names of system features, such as "android.software.leanback" on a TV device. */
  readonly features: readonly string[];
  readonly apiLevel: number;
  readonly systemVersion: string;
  /** Language tag such as "es-ES". */
  readonly locale: string;
  /** What the platform's browser calls itself to servers. */
  readonly userAgent: string;
}

export interface Licence {
  readonly name: string;
  readonly version: string;
  readonly licence: string;
  readonly text: string;
}

export interface PackageInformation {
  readonly versionName: string;
  readonly versionCode: number;
  readonly packageName: string;
  readonly displayName: string;
  /** The packages that the application is made of, with the texts of their licences. */
  licences(): Promise<readonly Licence[]>;
}
