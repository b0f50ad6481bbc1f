import type { ModelRequest, OnProgress } from './generationParams';

/** The upstream request that a run would send. The price service posts it to the quote endpoint. */
export interface QuoteRequest {
  /** Below the gateway's base address. */
  path: string;
  method: 'POST';
  body: Record<string, unknown>;
  /** Headers of the request that the price depends on. */
  headers?: Record<string, string>;
}

type SubmitVideo = (request: ModelRequest) => Promise<string>;
type PollVideo = (
  taskId: string,
  apiKey: string,
  apiEndpoint: string,
  onProgress?: OnProgress,
) => Promise<string>;

/** One family of video models: how to submit a request, and how to poll the tasks that it made. Holds no state. */
export interface VideoAdapter {
  /** Internal model ids; the adapter itself knows the upstream names. */
  modelIds: readonly string[];
  /** The words before the ":" of this adapter's task ids. Projects store them: they are never changed. */
  taskScopes: readonly string[];
  /** Builds the request that `callApi` would send, without uploading or measuring anything. */
  buildQuoteRequest?(request: ModelRequest): QuoteRequest;
  /** Answers "scope:upstream id", or "url:" and the address of a video that is finished already. */
  callApi: SubmitVideo;
  /** Answers the video's address once it is finished. */
  pollResult?: PollVideo;
}
