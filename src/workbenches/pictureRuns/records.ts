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
  /** With the user's marks, where there are any. */
  screenshot: address,
  screenshotClean: address.optional(),
  /** The photo alone, where the screenshot reaches beyond it. */
  screenshotPhoto: address.optional(),
  screenshotCrop: fractionRect.optional(),
  referenceImages: addresses.optional(),
});

/** What the retouch panel sent, for the panel to show and to use again. */
export type RetouchInputs = z.infer<typeof retouchInputs>;

export const imageTools = {
  relight: { label: 'AI 打光', featureKey: 'tool.relight' },
  multiAngle: { label: '多角度', featureKey: 'tool.multi-angle' },
  emotion: { label: '表情调整', featureKey: 'tool.emotion' },
  retouch: { label: 'AI 修图', featureKey: 'tool.retouch' },
  elementEdit: { label: '元素编辑', featureKey: 'tool.element-edit' },
} as const satisfies Record<string, { label: string; featureKey: FeatureKey }>;

export type ImageTool = keyof typeof imageTools;

const imageToolRun = z.object({
  tool: z.enum(Object.keys(imageTools) as [ImageTool, ...ImageTool[]]),
  sourceNodeId: address,
  modelId: address,
  /** As the tool wrote it: what a text model makes of it is written anew in each run. */
  prompt: z.string(),
  /** The picture that is changed. */
  image: address,
  extraImages: z.array(address).optional(),
  /** The picture with the user's marks on it. */
  annotatedImage: address.optional(),
  referenceImages: z.array(address).optional(),
  userHint: z.string().optional(),
  localInstructions: z.array(z.string()).optional(),
  /** It reads the marks and tells the image model in words. */
  textModelId: z.string().optional(),
  imageSize: z.enum(RESOLUTION_OPTIONS).optional(),
  /** Where the photo lies in a picture with margins. */
  outputCrop: fractionRect.optional(),
  /** The things of an element edit that it carries out, as they were when it began. */
  carriesOut: z.array(z.string()).optional(),
});

/** All that a result was ordered with, its pictures stored as files: the same can be ordered again on any day. */
export type ImageToolRun = z.infer<typeof imageToolRun>;

/** A picture as a tool hands it over: an address, or the bytes that it has just drawn. */
export type ToolPicture = ResultImage;

/** A run as a tool asks for it. */
export interface ImageToolOrder
  extends Omit<ImageToolRun, 'image' | 'extraImages' | 'annotatedImage' | 'referenceImages'> {
  image: ToolPicture;
  extraImages?: ToolPicture[];
  annotatedImage?: ToolPicture;
  referenceImages?: ToolPicture[];
  /** What takes the place of the prompt and the pictures once it is drawn. */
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
  /** The retouched node. The result is a draft of it, which the canvas doesn't show until it is inserted. */
  draftOf?: string;
  retouchInputs?: GivenRetouchInputs;
}

export interface ElementEditRequest extends Requested {
  /** The items that this run carries out. They leave the node's session when it has succeeded. */
  elementEditItemIds?: string[];
}

const read = <Value>(schema: z.ZodType<Value>, value: unknown): Value | undefined =>
  schema.safeParse(value).data;

export const readRetouchInputs = ({ retouchInputs: stored }: CanvasNodeData): RetouchInputs | undefined =>
  read(retouchInputs, stored);

export const readImageToolRun = ({ imageToolRun: stored }: CanvasNodeData): ImageToolRun | undefined =>
  read(imageToolRun, stored);
