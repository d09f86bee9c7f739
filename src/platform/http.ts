export interface HttpRequest {
  readonly url: string;
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array;
  /** Default: followed. */
  readonly followRedirects?: boolean;
  /** Until the connection stands; default 15,000. */
  readonly connectTimeoutMs?: number;
  /** Until the answer begins, and between two parts of its body; default 30,000. */
  readonly receiveTimeoutMs?: number;
  readonly signal?: AbortSignal;
  /** A longer body fails with the code "too_large". */
  readonly maxBytes?: number;
  /** Fails where it would lead to the machine of the host, by whatever name or redirect; default: it may. */
  readonly notThisMachine?: boolean;
  /** `total` is null when the server doesn't say. */
  onProgress?(received: number, total: number | null): void;
}

export interface HttpAnswer {
  readonly status: number;
  /** Lower-case names; several values of one name are joined by ", ". */
  readonly headers: Readonly<Record<string, string>>;
  /** The address that answered, after redirects. */
  readonly url: string;
  readonly body: ReadableStream<Uint8Array>;
  bytes(): Promise<Uint8Array>;
  text(): Promise<string>;
}

/** Fails only when there is no answer ("unreachable", "timeout"); any status is an answer. */
export interface HttpClient {
  request(request: HttpRequest): Promise<HttpAnswer>;
  /** A client of its own with the same options. */
  copy(): HttpClient;
}
