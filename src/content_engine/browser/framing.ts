import { find } from "../../services/registry.ts";
import type { WebPageRequest } from "../../shared/browser_service.ts";

/**
 * Whether the page lets others show it in a frame, where it has its sound. False when it doesn't answer, and for pages
 * that want headers of their own, which a frame can't send.
 */
export async function canBeFramed({ url, headers, userAgent }: WebPageRequest): Promise<boolean> {
  if (Object.keys(headers).length > 0) return false;
  try {
    const agent: Record<string, string> = userAgent ? { "User-Agent": userAgent } : {};
    const answer = await find("httpClient").request({ url, headers: agent, receiveTimeoutMs: 8000 });
    void answer.body.cancel();
    return allowsFraming(answer.headers);
  } catch {
    return false;
  }
}

export function allowsFraming(headers: Readonly<Record<string, string>>): boolean {
  const policy = headers["content-security-policy"] ?? "";
  const ancestors = [...policy.matchAll(/(?:^|[;,])\s*frame-ancestors\s+([^;,]*)/gi)].map(([, list]) => list!);
  // Where both are given, browsers leave the older header aside.
  if (ancestors.length > 0)
    return ancestors.every((list) => list.split(/\s+/).some((one) => /^(\*|http:)$/i.test(one)));
  return !/deny|sameorigin/i.test(headers["x-frame-options"] ?? "");
}
