import type { PushMessage } from "../shared/channels/push.ts";

export type { PushMessage } from "../shared/channels/push.ts";

/** Fails at `initialise` when no push service is configured; the rest is then never called. */
export interface PushMessaging {
  initialise(): Promise<void>;
  requestPermission(): Promise<boolean>;
  subscribe(topic: string): Promise<void>;
  unsubscribe(topic: string): Promise<void>;
  onForegroundMessage(listener: (message: PushMessage) => void): () => void;
  onOpened(listener: (message: PushMessage) => void): () => void;
  /** The message that started the application; told once. */
  launchedBy(): Promise<PushMessage | null>;
}

export interface LocalNotifications {
  /** `onTap` gets the payload of the notification that was tapped. */
  initialise(icon: string, onTap: (payload: string) => void): Promise<void>;
  createChannel(id: string, name: string, description: string): Promise<void>;
  show(notification: { id: number; title: string; body: string; payload: string; channel: string }): Promise<void>;
  launchedBy(): Promise<string | null>;
}
