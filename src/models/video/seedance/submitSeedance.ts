import type { GenerationParams } from '../../contract/generationParams';
import { inputSecondsHeader } from '../../contract/requestFields';
import { submitVideo, type VideoSubmission } from '../submitVideo';

const idPaths = ['data.id', 'data.task_id', 'id', 'task_id'];

/** Submits a prepared run, with the seconds of source video that the gateway bills. */
export function submitSeedance(request: GenerationParams, submission: VideoSubmission): Promise<string> {
  const extraHeaders = inputSecondsHeader(request.inputVideoSeconds);
  return submitVideo(request, { ...submission, idPaths, extraHeaders });
}
