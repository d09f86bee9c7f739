import { escapeUTF8 } from "entities/escape";
import type { HttpClient } from "../../platform/index.ts";
import { readXml, type XmlElement } from "../../shared/xml/read_xml.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { DlnaService } from "./renderer_description.ts";
import { answerLimits, answerText, answerTimeoutMs } from "./xml_answer.ts";

/** In the order in which they are sent. */
export type SoapArguments = readonly (readonly [name: string, value: string])[];

/** Has a device do something; answers the whole document that it sends back. One that can't be reached fails sooner. */
export async function soapCall(
  http: HttpClient,
  { serviceType, controlUrl }: DlnaService,
  action: string,
  args: SoapArguments = [],
  timeoutMs = answerTimeoutMs,
): Promise<XmlElement> {
  const answer = await http.request({
    ...answerLimits,
    receiveTimeoutMs: timeoutMs,
    url: controlUrl,
    method: "POST",
    headers: { "Content-Type": 'text/xml; charset="utf-8"', SOAPACTION: `"${serviceType}#${action}"` },
    body: soapEnvelope(serviceType, action, args),
    signal: AbortSignal.timeout(timeoutMs),
  });
  const text = await answerText(answer);
  if (answer.status >= 200 && answer.status < 300) return readXml(text);
  const message = pick(
    `El televisor rechazó la orden (${action}, HTTP ${answer.status}).`,
    `DLNA ${action} failed with HTTP ${answer.status}.`,
  );
  throw new CastFailure("commandFailed", message, { cause: text, retryable: answer.status >= 500 });
}

/** Reasons that a device gives for a refusal. */
export const upnpErrors = { notNow: 701, unknownSeekUnit: 710 } as const;

/** Null when a call failed for another reason than a refusal. */
export function upnpErrorOf(error: unknown): number | null {
  if (!(error instanceof CastFailure) || typeof error.cause !== "string") return null;
  const code = /<(?:[\w-]+:)?errorCode>\s*(\d+)/.exec(error.cause)?.[1];
  return code === undefined ? null : Number(code);
}

function soapEnvelope(serviceType: string, action: string, args: SoapArguments): string {
  return [
    '<?xml version="1.0" encoding="utf-8"?>',
    '<s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/"',
    ' s:encodingStyle="http://schemas.xmlsoap.org/soap/encoding/">',
    `<s:Body><u:${action} xmlns:u="${escapeUTF8(serviceType)}">`,
    ...args.map(([name, value]) => `<${name}>${escapeUTF8(value)}</${name}>`),
    `</u:${action}></s:Body></s:Envelope>`,
  ].join("");
}
