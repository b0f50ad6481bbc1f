import type { ModelRequest } from '../../contract/generationParams';
import { inputSecondsHeader, referencesOf } from '../../contract/requestFields';
import type { QuoteRequest } from '../../contract/videoAdapter';
import { submitVideo, type VideoSubmission } from '../submitVideo';
import { withoutSpareReferences } from './prepareReferences';

const idPaths = ['data.id', 'data.task_id', 'id', 'task_id'];

/** The submission as the price service takes it, with the source videos that a run would bill. */
export function seedanceQuoteRequest(
  path: string,
  given: ModelRequest,
  bodyOf: (request: ModelRequest) => Record<string, unknown>,
): QuoteRequest {
  const request = withoutSpareReferences(given);
  const seconds = referencesOf(request).videos.length > 0 ? request.inputVideoSeconds : undefined;
  const headers = inputSecondsHeader(seconds);
  return { path, method: 'POST', body: bodyOf(request), ...(headers && { headers }) };
}

/** Submits a prepared run, with the seconds of source video that the gateway bills. */
export function submitSeedance(request: ModelRequest, submission: VideoSubmission): Promise<string> {
  const extraHeaders = inputSecondsHeader(request.inputVideoSeconds);
  return submitVideo(request, { ...submission, idPaths, extraHeaders });
}
