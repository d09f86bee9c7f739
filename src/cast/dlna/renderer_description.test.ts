/*
 * Checks how a renderer's description and its clock times are read, without any network. The
 * helpers wrap service entries in a minimal device, and each test compares the parsed result with
 * addresses worked out from one description address.
 */
import { expect, test } from "vitest";
import { readRendererDescription } from "./renderer_description.ts";
import { readTransportTime, transportTime } from "./transport_time.ts";

const address = new URL("http://10.0.0.7:49152/one/description.xml");
const service = (type: string, path: string) =>
  `<service><serviceType>urn:x:service:${type}</serviceType><controlURL>${path}</controlURL></service>`;
const describe = (content: string) =>
  `<root><device><deviceType>urn:x:device:MediaRenderer:1</deviceType>${content}</device></root>`;

test("what a description leaves out is taken from its address", () => {
  // Both AVTransport types are kept because they differ, and the first in the document is chosen.
  // Its relative path "two" replaces "description.xml", which gives /one/two.
  const services = [
    service("AVTransport:1", "two"),
    service("AVTransport:2", "/three"),
    service("Other:1", "ftp://x/"),
  ];
  expect(readRendererDescription(describe(`<serviceList>${services.join("")}</serviceList>`), address)).toEqual({
    id: address.href,
    name: "10.0.0.7",
    model: null,
    renderer: {
      avTransport: { serviceType: "urn:x:service:AVTransport:1", controlUrl: "http://10.0.0.7:49152/one/two" },
      renderingControl: null,
      connectionManager: null,
    },
  });
});

// The first base has the description's host, so it counts although its port differs; the URL drops
// port 80 as the default. The second names another host and is ignored.
test.each([
  ["http://10.0.0.7:80/base/", "http://10.0.0.7/base/two"],
  ["http://192.168.1.1:80/", "http://10.0.0.7:49152/one/two"],
])("addresses are relative to URLBase %s if it is the device's own", (base, controlUrl) => {
  const text = describe(service("AVTransport:1", "two")).replace("<root>", `<root><URLBase>${base}</URLBase>`);
  expect(readRendererDescription(text, address)?.renderer.avTransport.controlUrl).toBe(controlUrl);
});

test("what can't be controlled is no receiver; other devices and document types are refused", () => {
  // Null, not an error: this is a renderer, but without AVTransport nothing could be played on it.
  expect(readRendererDescription(describe(service("RenderingControl:1", "a")), address)).toBeNull();
  const withType = `<!DOCTYPE root [<!ENTITY a SYSTEM "file:///etc/passwd">]>${describe(service("AVTransport:1", "&a;"))}`;
  for (const text of ["<root><device/></root>", "not XML", withType]) {
    expect(() => readRendererDescription(text, address)).toThrow();
  }
});

test("times as renderers write them", () => {
  // Fractions are cut off, so 3,725,900 ms gives 5 seconds, not 6, and hours run on past 99.
  expect([3_725_900, 90_000, 360_000_000].map(transportTime)).toEqual(["01:02:05", "00:01:30", "100:00:00"]);
  // Text without three parts reads as 0. In "x:01:y" the unreadable parts count as 0 and the
  // minute remains, hence 60,000.
  const texts = ["0:01:02.500", "100:00:00", "NOT_IMPLEMENTED", "", null, "1:30", "x:01:y"];
  expect(texts.map(readTransportTime)).toEqual([62_500, 360_000_000, 0, 0, 0, 0, 60_000]);
});
