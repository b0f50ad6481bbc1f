import { withoutUndefined } from '@/canvas/model/nodeData';
import type { Resolution } from '@/generation/rules/resolution';
import { buildAnnotationEditPrompt } from '../../pictureRuns/marks';
import type { RetouchRequest } from '../../pictureRuns/records';
import type { Shot } from '../records';

interface Order {
  nodeId: string;
  modelId: string;
  shot: Shot;
  userHint: string;
  textModelId?: string;
  imageSize?: Resolution;
  referenceImages: string[];
}

/** The picture that the model changes, without marks and without the surroundings of the photo. */
export const cleanImageOf = ({ screenshot, screenshotClean, screenshotPhoto }: Shot) =>
  screenshotPhoto ?? screenshotClean ?? screenshot;

/** Makes the panel's request. Its result becomes a draft of the node. */
export function buildRetouchRequest(order: Order): RetouchRequest {
  const { nodeId, modelId, shot, userHint, textModelId, imageSize, referenceImages } = order;
  const { instructions = [], taken: _, ...pictures } = shot;
  const hasAnnotations = shot.screenshotClean !== undefined;
  const references = referenceImages.length > 0 ? referenceImages : undefined;
  return withoutUndefined({
    nodeId,
    draftOf: nodeId,
    modelId,
    prompt: buildAnnotationEditPrompt({ userHint, instructions, hasAnnotations }),
    inputImage: cleanImageOf(shot),
    annotatedImage: hasAnnotations ? shot.screenshot : undefined,
    userHint: userHint.trim() || undefined,
    localInstructions: instructions.length > 0 ? instructions : undefined,
    textModelId,
    outputCrop: shot.screenshotPhoto ? undefined : shot.screenshotCrop,
    imageSize: imageSize === '1K' ? undefined : imageSize,
    referenceImages: references,
    retouchInputs: withoutUndefined({ ...pictures, referenceImages: references }),
  });
}
