import type { Licence, PackageFacts } from "../shared/channels/application.ts";

export type { Device, Licence } from "../shared/channels/application.ts";

export interface PackageInformation extends PackageFacts {
  /** The packages that the application is made of, with the texts of their licences. */
  licences(): Promise<readonly Licence[]>;
}
