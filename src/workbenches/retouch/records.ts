import type { ToolPicture } from '../pictureRuns/records';

/** The picture node that the panel opens. */
export interface RetouchedNode {
  nodeId: string;
  imageUrl: string;
  /**
   * Whether the panel is the whiteboard. There pictures can only be moved with the middle button, and a note and its
   * arrow are one piece.
   */
  isBoard: boolean;
}

/** A rectangle in units of the panel's canvas. */
export interface Rect {
  left: number;
  top: number;
  width: number;
  height: number;
}

export type RetouchTool = 'select' | 'hand' | 'brush' | 'arrow' | 'annotate' | 'rect' | 'text' | 'eraser';

export const RETOUCH_TOOLS: readonly { id: RetouchTool; key: string; name: string; label: string }[] = [
  { id: 'select', key: 'V', name: '选择', label: '选择' },
  { id: 'hand', key: 'H', name: '抓手', label: '抓手：拖动画布（或按住空格）' },
  { id: 'brush', key: 'B', name: '画笔', label: '画笔' },
  { id: 'arrow', key: 'A', name: '箭头', label: '箭头：只画一根箭头，不带文字' },
  { id: 'annotate', key: 'C', name: '标注', label: '标注：拉一根箭头，松手直接写说明' },
  { id: 'rect', key: 'R', name: '矩形', label: '矩形框' },
  { id: 'text', key: 'T', name: '文字', label: '文字：点画布落字' },
  { id: 'eraser', key: 'E', name: '橡皮', label: '橡皮：点击删除标注' },
];

export const ANNOTATION_COLORS = [
  ...['#111111', '#8e8e93', '#c084fc', '#a855f7', '#3b82f6', '#38bdf8'],
  ...['#f59e0b', '#ea580c', '#059669', '#22c55e', '#f87171', '#ef4444'],
];

export const STROKE_WIDTH_PRESETS = [
  { id: 'S', width: 2 },
  { id: 'M', width: 4 },
  { id: 'L', width: 8 },
  { id: 'XL', width: 14 },
];

export const FONT_SIZE_PRESETS = [20, 32, 48, 72];

/** `demo` is the corner of the small swatch. */
export const CORNER_RADIUS_PRESETS = [
  { radius: 0, demo: 0 },
  { radius: 12, demo: 4 },
  { radius: 28, demo: 8 },
  { radius: 56, demo: 14 },
];

export const STROKE_STYLES = [
  { id: 'solid', label: '实线' },
  { id: 'dashed', label: '虚线' },
  { id: 'dotted', label: '点线' },
  { id: 'fine-dashed', label: '细虚线' },
] as const;

/** The look of the next mark. */
export interface MarkStyle {
  color: string;
  strokeWidth: number;
  fontSize: number;
  strokeStyle: (typeof STROKE_STYLES)[number]['id'];
  cornerRadius: number;
  arrowShape: 'straight' | 'curved';
  arrowHead: 'triangle' | 'none';
}

export const DEFAULT_STYLE: MarkStyle = {
  color: '#ef4444',
  strokeWidth: 4,
  fontSize: 32,
  strokeStyle: 'solid',
  cornerRadius: 12,
  arrowShape: 'straight',
  arrowHead: 'triangle',
};

export const NEW_TEXT_PLACEHOLDER = '双击改字';
export const SCREENSHOT_REQUIRED_MESSAGE = '请先点「截图」，确认要发给模型的画面';

/** A captured part of the canvas, to be sent to the model. */
export interface Shot {
  /** The captured part, with the user's marks if there are any. */
  screenshot: ToolPicture;
  screenshotClean?: ToolPicture;
  /** The photo alone, where the screenshot reaches beyond it. */
  screenshotPhoto?: ToolPicture;
  screenshotCrop?: Rect;
  /** The instructions read from the marks when the part was captured. */
  instructions?: string[];
  /**
   * Only for a capture of this panel's canvas: the captured part in pixels of the photo's file, and the objects on the
   * canvas at that time.
   */
  taken?: { part: Rect; objects: string };
}
