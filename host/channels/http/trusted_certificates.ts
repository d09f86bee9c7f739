import { X509Certificate } from "node:crypto";
import { readFileSync } from "node:fs";
import { getCACertificates, setDefaultCACertificates } from "node:tls";

const extraCertificate = new URL("../../../src/public/assets/ca/lets-encrypt-r3.pem", import.meta.url);

/** Trusts the certificate that may come with the application, for servers that an old system doesn't know yet. */
export function trustExtraCertificate(): void {
  try {
    const certificate = new X509Certificate(readFileSync(extraCertificate));
    const trusted = getCACertificates("default");
    if (certificate.ca && !trusted.includes(certificate.toString())) {
      setDefaultCACertificates([...trusted, certificate.toString()]);
    }
  } catch {
    // The file is optional.
  }
}
