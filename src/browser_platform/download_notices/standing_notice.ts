import workerAddress from "./notice_worker.ts?worker&url";

interface NoticeContent {
  readonly body: string;
  readonly actions: readonly { readonly action: string; readonly title: string }[];
}

/** False in a page that came over the network without encryption. */
export function areNoticesPossible(): boolean {
  return "serviceWorker" in navigator;
}

/** One notification that is replaced as long as it stands. */
export class StandingNotice {
  readonly name: string;
  #isPutAway = false;
  #turn: Promise<unknown> = Promise.resolve();

  constructor(name: string) {
    this.name = name;
  }

  /** The user doesn't want to see it, until there is something new to tell. */
  putAway(): void {
    this.#isPutAway = true;
  }

  show(title: string, content: NoticeContent): Promise<void> {
    return this.#inTurn(async () => {
      const worker = await startWorker();
      if (this.#isPutAway) return;
      const options = { ...content, tag: this.name, silent: true, icon: "/icon.svg" };
      await worker.showNotification(title, options);
    });
  }

  /** Also one that a page before left behind. */
  hide(): Promise<void> {
    return this.#inTurn(async () => {
      this.#isPutAway = false;
      const worker = await navigator.serviceWorker.getRegistration(workerAddress);
      for (const notification of (await worker?.getNotifications({ tag: this.name })) ?? []) notification.close();
    });
  }

  #inTurn(work: () => Promise<void>): Promise<void> {
    const turn = this.#turn.then(work);
    this.#turn = turn.catch(() => {});
    return turn;
  }
}

/** Only one that is active may show anything. */
async function startWorker(): Promise<ServiceWorkerRegistration> {
  const registration = await navigator.serviceWorker.register(workerAddress);
  const starting = registration.installing ?? registration.waiting;
  if (registration.active || !starting) return registration;
  await new Promise<void>((started) => {
    starting.addEventListener("statechange", () => {
      if (starting.state === "activated" || starting.state === "redundant") started();
    });
  });
  return registration;
}
