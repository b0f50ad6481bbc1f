import type { ProxyHeaders } from './gatewayApi';

export interface GeminiImageRequest {
  /** The whole address, with the key that it carries. */
  url: string;
  headers: ProxyHeaders;
  /** JSON. */
  body: string;
  /** The storage root, below which the image is kept. */
  rootPath: string;
  /** For log lines. */
  requestId: string;
}

type AnswerHeaders = Record<string, string | string[] | undefined>;

/** The host has stored the image itself: pictures of many megabytes don't cross the bridge. */
export interface StoredGeminiImage {
  ok: true;
  kind: 'image';
  filePath: string;
  hash: string;
  size: number;
  mimeType: string;
  /** A small JPEG as a data URL. */
  thumbnail?: string;
  headers: AnswerHeaders;
}

export type GeminiImageResult =
  | StoredGeminiImage
  /** The answer holds no image in the usual place: the page is to read it. */
  | { ok: true; kind: 'json'; rawBody: string; headers: AnswerHeaders }
  | {
      ok: false;
      /** The gateway answered with this status. */
      statusCode?: number;
      errorText?: string;
      error?: string;
      /** True when the request surely never reached the gateway, so that it may be sent again. */
      undelivered?: boolean;
    };

declare module './api' {
  interface HostApi {
    geminiImageGenerate(request: GeminiImageRequest): Promise<GeminiImageResult>;
  }
}
