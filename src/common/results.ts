/** The answer of every host service that can fail. Payload fields stand beside `success`. */
export interface HostResult {
  success: boolean;
  /** On failure: a message for the user, or a short English text of the low-level file services. */
  error?: string;
  /** An informative text on success, in some services. */
  message?: string;
  /** Upper snake case, on failures that callers tell apart. */
  code?: string;
  /** The given address is no local file and no bytes came: the caller is to send the bytes. */
  needsBytes?: true;
  cancelled?: true;
  /** The HTTP status that an allow-listed gateway proxy passes through. */
  __status?: number;
}

/** A `HostResult` whose payload is there exactly when it succeeded. */
export type ResultWith<Payload> =
  (HostResult & { success: true } & Payload) | (HostResult & { success: false } & Partial<Payload>);

/** The account site's JSON answer, handed on as it came. */
export interface GatewayEnvelope<Data = unknown> {
  success: boolean;
  message?: string;
  data?: Data;
  /** The session cookie header, added at sign-in. */
  cookies?: string;
  /** The HTTP status, added by the key reveal. */
  status?: number;
  /** A body that didn't parse. */
  rawResponse?: string;
  /** 401 for a login that is no longer accepted, 0 when no usable answer came. */
  __status?: number;
}

/**
 * The answer of a generic proxied request. With `data` an HTTP answer arrived, whatever its status; without it the
 * transport failed.
 */
export interface ProxyResponse {
  success: boolean;
  statusCode?: number;
  data?: string;
  headers?: Record<string, string | string[]>;
  error?: string;
  /** "PLATFORM_UNSUPPORTED" where the edition can't make the request. */
  code?: string;
}

/** Who calls the admin back end or the cloud store. */
export interface AccountIdentity {
  /** The gateway API key, or the account id when there is none. */
  identitySource: string;
  authToken: string;
  apiId: string;
}

export interface AccountCredentials {
  accountId: string;
  systemToken: string;
}
