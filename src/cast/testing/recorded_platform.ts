import { channelNames, setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";

export interface RecordedPlatform extends TestPlatform {
  /** What the platform was asked, in order. */
  readonly calls: { readonly method: string; readonly args: unknown }[];
  /** What it answers; without an entry it agrees. */
  readonly answers: Record<string, object>;
}

/** A platform whose part in casting only writes down what it is asked. */
export async function startRecordedPlatform(methods: readonly string[]): Promise<RecordedPlatform> {
  const device = await createTestPlatform();
  setPlatform(device.platform);
  const calls: { method: string; args: unknown }[] = [];
  const answers: Record<string, object> = {};
  const answer = (method: string) => (args: unknown) => {
    calls.push({ method, args });
    return answers[method] ?? { ok: true };
  };
  device.hostPeer.handle(channelNames.cast, Object.fromEntries(methods.map((method) => [method, answer(method)])));
  return Object.assign(device, { calls, answers });
}
