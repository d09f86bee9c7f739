import { X509Certificate } from "node:crypto";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";

/** Adds a root certificate to those that every client of this process trusts. */
export function trustCertificate({ pem }: { pem: Uint8Array }): void {
  let certificate: X509Certificate;
  try {
    certificate = new X509Certificate(pem);
  } catch {
    throw new PlatformError("invalid", "This is no certificate");
  }
  if (!certificate.ca) throw new PlatformError("invalid", "This certificate may not sign others");
  const trusted = getCACertificates("default");
  if (!trusted.includes(certificate.toString())) setDefaultCACertificates([...trusted, certificate.toString()]);
}
