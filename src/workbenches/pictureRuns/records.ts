import { z } from 'zod';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { ResultImage } from '@/canvas/view/results/derivedImages';
import type { ImageToolRequest } from '@/generation/commands/events';
import { RESOLUTION_OPTIONS } from '@/generation/rules/resolution';
import type { FeatureKey } from '@/platform/telemetry/featureKeys';

const address = z.string().min(1);
const addresses = z.array(address).min(1);
const fraction = z.number();
const fractionRect = z.object({ left: fraction, top: fraction, width: fraction, height: fraction });

const retouchInputs = z.object({
  /** The captured part, with the user's marks if there are any. */
  screenshot: address,
  screenshotClean: address.optional(),
  /** The photo alone, where the screenshot reaches beyond it. */
  screenshotPhoto: address.optional(),
  screenshotCrop: fractionRect.optional(),
  referenceImages: addresses.optional(),
});

/** The inputs of the retouch panel, which it can show and use again. */
export type RetouchInputs = z.infer<typeof retouchInputs>;

export const imageTools = {
  relight: { label: 'AI 打光', featureKey: 'tool.relight' },
  multiAngle: { label: '多角度', featureKey: 'tool.multi-angle' },
  emotion: { label: '表情调整', featureKey: 'tool.emotion' },
  retouch: { label: 'AI 修图', featureKey: 'tool.retouch' },
  elementEdit: { label: '元素编辑', featureKey: 'tool.element-edit' },
} as const satisfies Record<string, { label: string; featureKey: FeatureKey }>;

export type ImageTool = keyof typeof imageTools;

/**
 * Also true for runs whose order couldn't be stored: their prompt alone would mean nothing to a model. A preset may have a
 * tool's name. Its runs also have its id.
 */
export const isMadeByImageTool = ({ imageToolRun, viewMode, viewModeName }: CanvasNodeData): boolean =>
  imageToolRun !== undefined ||
  (!viewMode && Object.values(imageTools).some(({ label }) => label === viewModeName));

const imageToolRun = z.object({
  tool: z.enum(Object.keys(imageTools) as [ImageTool, ...ImageTool[]]),
  sourceNodeId: address,
  /** What the source showed: the tool may have drawn or cut out what it sends. */
  picture: address.optional(),
  modelId: address,
  /** The prompt as the tool wrote it. A text model's version of it is made anew in each run. */
  prompt: z.string(),
  /** The picture to change. */
  image: address,
  extraImages: z.array(address).optional(),
  /** The picture with the user's marks on it. */
  annotatedImage: address.optional(),
  referenceImages: z.array(address).optional(),
  userHint: z.string().optional(),
  localInstructions: z.array(z.string()).optional(),
  /** The text model that reads the marks and describes them to the image model. */
  textModelId: z.string().optional(),
  imageSize: z.enum(RESOLUTION_OPTIONS).optional(),
  /** The place of the photo in a picture with margins. */
  outputCrop: fractionRect.optional(),
  /** The items of an element edit that this run carries out, as they were at its start. */
  carriesOut: z.array(z.string()).optional(),
});

/** The complete order of a result, with its pictures stored as files, so that it can be repeated at any time. */
export type ImageToolRun = z.infer<typeof imageToolRun>;

/** A picture from a tool: an address, or newly drawn bytes. */
export type ToolPicture = ResultImage;

/** The order of a run, as a tool requests it. */
export interface ImageToolOrder
  extends Omit<ImageToolRun, 'image' | 'extraImages' | 'annotatedImage' | 'referenceImages'> {
  image: ToolPicture;
  extraImages?: ToolPicture[];
  annotatedImage?: ToolPicture;
  referenceImages?: ToolPicture[];
  /** The final prompt and pictures, while they are still being drawn. */
  drawing?: ImageToolRequest['drawing'];
}

export interface GivenRetouchInputs extends Pick<RetouchInputs, 'screenshotCrop'> {
  screenshot: ToolPicture;
  screenshotClean?: ToolPicture;
  screenshotPhoto?: ToolPicture;
  referenceImages?: ToolPicture[];
}

interface Requested extends Pick<ImageToolOrder, 'prompt' | 'modelId' | 'extraImages'> {
  nodeId: string;
  inputImage: ToolPicture;
}

export interface RetouchRequest
  extends Requested,
    Pick<
      ImageToolOrder,
      | 'annotatedImage'
      | 'referenceImages'
      | 'userHint'
      | 'localInstructions'
      | 'textModelId'
      | 'imageSize'
      | 'outputCrop'
    > {
  /** The retouched node. The result becomes its draft, which is hidden on the canvas until it is inserted. */
  draftOf?: string;
  retouchInputs?: GivenRetouchInputs;
}

export interface ElementEditRequest extends Requested {
  /** The items that this run carries out. They are removed from the node's session after success. */
  elementEditItemIds?: string[];
}

const read = <Value>(schema: z.ZodType<Value>, value: unknown): Value | undefined =>
  schema.safeParse(value).data;

export const readRetouchInputs = ({ retouchInputs: stored }: CanvasNodeData): RetouchInputs | undefined =>
  read(retouchInputs, stored);

export const readImageToolRun = ({ imageToolRun: stored }: CanvasNodeData): ImageToolRun | undefined =>
  read(imageToolRun, stored);

/** For a result that can't be made again. */
export const lostInputsText = '原始输入没有保存，请从原图重新操作';
