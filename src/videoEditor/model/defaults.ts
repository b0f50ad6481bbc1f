import type { FrameRate } from './frames';
import type { ElementParams } from './params';
import type { CanvasSize, TimelineViewState } from './project';
import { type MediaTime, TICKS_PER_SECOND, ZERO_TIME } from './time';
import type { TrackType } from './tracks';

export const DEFAULT_FPS: FrameRate = { numerator: 30, denominator: 1 };
export const DEFAULT_CANVAS_SIZE: CanvasSize = { width: 1920, height: 1080 };
export const DEFAULT_BACKGROUND_COLOR = '#000000';
export const DEFAULT_ELEMENT_DURATION: MediaTime = 5 * TICKS_PER_SECOND;

export const MAIN_SCENE_NAME = '主场景';
export const MAIN_TRACK_NAME = '主轨道';

export const DEFAULT_TRACK_NAMES: Record<TrackType, string> = {
  video: '视频轨道',
  text: '文字轨道',
  graphic: '图形轨道',
  audio: '音频轨道',
  effect: '特效轨道',
};

const visualParams = {
  'transform.positionX': 0,
  'transform.positionY': 0,
  'transform.scaleX': 1,
  'transform.scaleY': 1,
  'transform.rotate': 0,
  opacity: 1,
  blendMode: 'normal',
} satisfies ElementParams;

const text = {
  content: '默认文字',
  fontSize: 15,
  fontFamily: 'Arial',
  color: '#ffffff',
  textAlign: 'center',
  fontWeight: 'normal',
  fontStyle: 'normal',
  textDecoration: 'none',
  letterSpacing: 0,
  lineHeight: 1.2,
} as const;

const background = {
  enabled: false,
  color: '#000000',
  cornerRadius: 0,
  paddingX: 30,
  paddingY: 20,
  offsetX: 0,
  offsetY: 0,
};

const textParams: ElementParams = {
  ...visualParams,
  ...text,
  ...Object.fromEntries(Object.entries(background).map(([key, value]) => [`background.${key}`, value])),
};

const viewState: TimelineViewState = { zoomLevel: 1, scrollLeft: 0, playheadTime: ZERO_TIME };

export const EDITOR_DEFAULTS = {
  /** The volume is in decibels. */
  element: { volume: 0, visualParams },
  text: { ...text, background, element: { type: 'text' as const, name: '文字', params: textParams } },
  timeline: { viewState },
};
