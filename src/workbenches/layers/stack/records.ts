import { newTimedId } from '@/common/recordId';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { AdjustParams } from '@/storage/media/output/grading';

/** Left, top, right and bottom, in fractions of the picture that they lie in. */
export type LayerBox = readonly [x1: number, y1: number, x2: number, y2: number];

/** In fractions of the stack's source picture. A layer's bitmap is stretched to fill it. */
export interface LayerFrame {
  x: number;
  y: number;
  w: number;
  h: number;
}

export type RepaintKind = 'repaint' | 'retext' | 'recolor';

/** A bitmap that the layer has had, or has. */
export interface RepaintVersion {
  image: string;
  createdAt: number;
  /** The instruction, or a short description. */
  prompt: string;
  kind: RepaintKind;
  /** How the layer showed it, where an edit has drawn that into the next bitmap. */
  look?: LayerLook;
  /** Where the layer lay with it, as seen from the other versions' frames. Read it with `versionsOf`. */
  frame?: LayerFrame;
}

export type LayerLook = Pick<Layer, 'rotation' | 'adjustments' | 'opacity'>;

/** Sizes are in pixels of the source picture. */
export interface TextLayerStyle {
  content: string;
  fontFamily: string;
  fontSize: number;
  color: string;
  strokeColor: string;
  /** Without an outline it is 0. */
  strokeWidth: number;
  bold: boolean;
  align: 'left' | 'center' | 'right';
  /** In font sizes. */
  lineHeight: number;
  /** The bitmap that the layer had before it became text. */
  originalImage?: string;
  /** Its size: the frame grows with the text. */
  originalSize?: Pick<LayerFrame, 'w' | 'h'>;
}

export interface Layer extends LayerFrame {
  id: string;
  name: string;
  /** An asset address. */
  image: string;
  visible: boolean;
  origin: 'ai-split' | 'ai-background' | 'upload';
  /** Clockwise degrees about the frame's centre. */
  rotation?: number;
  /** The layer that this one was split out of. */
  parentLayerId?: string;
  /** The user's description that it was split out by. */
  splitPrompt?: string;
  /** Where it lay in the picture that was split. */
  bbox?: LayerBox;
  /** Text that was recognised in it. */
  sourceText?: string;
  /** In the model's words. */
  description?: string;
  failed?: true;
  failedReason?: string;
  /** Where the picture of a failed layer may still come from, as earlier versions wrote it: it is paid for. */
  remoteImage?: string;
  repaintHistory?: RepaintVersion[];
  /** It can't be moved or resized on the canvas. */
  locked?: boolean;
  /** From 0 to 1. */
  opacity?: number;
  adjustments?: Partial<AdjustParams>;
  /** An editable text, of which `image` is drawn. */
  text?: TextLayerStyle;
}

/** What a split is asked for. */
export interface SplitWish {
  /** All of the picture, or one more layer. */
  mode: 'auto' | 'one';
  /** Of the new layer. */
  name: string;
  prompt?: string;
  /** All that the user has marked, in fractions of the picture that is split. */
  boxes?: LayerBox[];
  /** One box instead, which says all. */
  bbox?: LayerBox;
  /** The layer to split further. Without it the background is split. */
  sourceLayerId?: string;
}

/** One layer of the model's answer. */
export interface NativeLayer {
  /** An address, which may expire. */
  image: string;
  name?: string;
  description?: string;
  zIndex?: number;
  bbox?: LayerBox;
}

/** An answer that is paid for and on its way into files. Whoever finds it without anybody at work goes on with it. */
export interface LayerArrival {
  wish: SplitWish;
  layers: NativeLayer[];
}

export interface LayerStack {
  version: 1;
  /** The picture that was split. */
  source: { image: string } & PixelSize;
  /** The lowest comes first. */
  layers: Layer[];
  status: 'splitting' | 'ready' | 'partial' | 'error';
  progress?: { done: number; total: number };
  /** Of the last request. The first is shown. */
  errors?: string[];
  /** Of the running split, as the user has chosen it: 1K or 2K. */
  imageSize?: string;
  /** Who carries it out: whoever goes on after a restart asks the same. */
  modelId?: string;
  /** What the last request asked for and hasn't brought yet: whoever goes on or tries again asks for the same. */
  wish?: SplitWish;
  arrival?: LayerArrival;
}

export const backgroundLayerName = '背景';

const wholeFrame: LayerFrame = { x: 0, y: 0, w: 1, h: 1 };

type LayerInput = Pick<Layer, 'name' | 'image' | 'origin'> & Partial<Omit<Layer, 'id'>>;

/** What is empty or says the default is left out. */
export function createLayerRecord(input: LayerInput, now = Date.now()): Layer {
  const { failed, failedReason, rotation, ...given } = input;
  const set = Object.fromEntries(
    Object.entries(given).filter(([, value]) => value !== undefined && value !== ''),
  ) as typeof given;
  return {
    visible: true,
    ...wholeFrame,
    ...set,
    name: input.name,
    image: input.image,
    id: newTimedId('layer_', now),
    ...(rotation && { rotation }),
    ...(failed && { failed, ...(failedReason && { failedReason }) }),
  };
}

export const fontSizeRange = { min: 8, max: 2000 };

/** Every reader of a layer's text goes through it. */
export function normalizeTextLayerStyle(style: Partial<TextLayerStyle> = {}): TextLayerStyle {
  const { content = '', fontSize, lineHeight = 0, strokeWidth = 0, originalImage, originalSize } = style;
  const { min, max } = fontSizeRange;
  return {
    content,
    fontFamily: style.fontFamily || 'sans-serif',
    fontSize: Math.min(max, Math.max(min, Number(fontSize) || 48)),
    color: style.color || '#ffffff',
    strokeColor: style.strokeColor || '#000000',
    strokeWidth: Math.max(0, Number(strokeWidth) || 0),
    bold: style.bold ?? false,
    align: style.align ?? 'center',
    lineHeight: lineHeight > 0 ? lineHeight : 1.3,
    ...(originalImage && { originalImage }),
    ...(originalSize && { originalSize }),
  };
}
