import { longestServedAddress, webAddress } from "../../shared/web_address.ts";
import { childrenOf, localName, readXml, type XmlElement } from "../../shared/xml/read_xml.ts";
import { elementsOf, textOfFirst } from "./xml_answer.ts";

export interface DlnaService {
  /** As the device writes it. */
  readonly serviceType: string;
  readonly controlUrl: string;
}

/** The services of a device that plays what it is given. */
export interface DlnaRenderer {
  readonly avTransport: DlnaService;
  readonly renderingControl: DlnaService | null;
  readonly connectionManager: DlnaService | null;
}

export interface RendererDescription {
  readonly id: string;
  readonly name: string;
  readonly model: string | null;
  readonly renderer: DlnaRenderer;
}

/** Null when the renderer can't be controlled. Fails when the text describes no renderer. */
export function readRendererDescription(text: string, descriptionUrl: URL): RendererDescription | null {
  const root = readXml(text);
  const device = [...elementsOf(root)].find((element) =>
    childrenOf(element, "deviceType").some((type) => type.text.includes("MediaRenderer")),
  );
  if (!device) throw new Error("It is no media renderer");
  const services = servicesOf(device, baseOf(root, descriptionUrl));
  const find = (kind: string) => services.find(({ serviceType }) => serviceType.includes(`:${kind}:`)) ?? null;
  const avTransport = find("AVTransport");
  if (!avTransport) return null;
  return {
    id: textOfFirst(device.children, "UDN") || descriptionUrl.href,
    name: textOfFirst(device.children, "friendlyName") || descriptionUrl.hostname,
    model: textOfFirst(device.children, "modelName") || null,
    renderer: { avTransport, renderingControl: find("RenderingControl"), connectionManager: find("ConnectionManager") },
  };
}

/** Older devices name another one, some of them wrongly that of another network. */
function baseOf(root: XmlElement, descriptionUrl: URL): URL {
  const named = webAddress(textOfFirst(root.children, "URLBase") ?? "");
  const isUsable = named?.hostname === descriptionUrl.hostname && named.href.length <= longestServedAddress;
  return isUsable ? named : descriptionUrl;
}

/** One of each type, the last that is named; those of devices inside the device count too. */
function servicesOf(device: XmlElement, base: URL): DlnaService[] {
  const services = new Map<string, DlnaService>();
  for (const element of elementsOf(device)) {
    if (localName(element.name) !== "service") continue;
    const serviceType = textOfFirst(element.children, "serviceType");
    const control = webAddress(textOfFirst(element.children, "controlURL") ?? "", base);
    if (!serviceType || !control) continue;
    services.set(serviceType, { serviceType, controlUrl: control.href });
  }
  return [...services.values()];
}
