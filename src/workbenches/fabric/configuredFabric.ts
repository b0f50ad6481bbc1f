import * as fabric from 'fabric';
import { isDrawingExactly } from './exactDrawing';

const { BaseFabricObject, config, FabricText, IText } = fabric;

// Positions mean the top left corner, not the centre.
Object.assign(BaseFabricObject.ownDefaults, { originX: 'left', originY: 'top' });

// Filters on the graphics card allocate a large surface at once, and give different colours on some cards.
config.configure({ enableGLFiltering: false });

// Large marks would be blurred, since an object's cache is limited in size. So marks are drawn without a cache, except
// transparent ones, whose fill and stroke must not show through each other.
const { shouldCache } = BaseFabricObject.prototype;
BaseFabricObject.prototype.shouldCache = function (this: fabric.BaseFabricObject) {
  if (!isDrawingExactly() || this.opacity < 1) return shouldCache.call(this);
  this.ownCaching = this.needsItsOwnCache();
  return this.ownCaching;
};
const { perfLimitSizeTotal, maxCacheSideLimit } = config;
Object.defineProperties(config, {
  perfLimitSizeTotal: { get: () => (isDrawingExactly() ? Infinity : perfLimitSizeTotal) },
  maxCacheSideLimit: { get: () => (isDrawingExactly() ? 16_384 : maxCacheSideLimit) },
});

// Which font stands in for a missing one depends on the language, and a canvas outside the page knows none. Texts are
// measured on such a canvas, and drawn on one for the finished picture.
const { _setTextStyles } = FabricText.prototype;
FabricText.prototype._setTextStyles = function (this: fabric.FabricText, context, ...style) {
  context.canvas.lang ||= document.documentElement.lang;
  _setTextStyles.call(this, context, ...style);
};

// The hidden text field of a text object is placed beside the canvas. In the page's body a dialog would take the focus
// from it.
const { initHiddenTextarea, _calcTextareaPosition } = IText.prototype;
IText.prototype.initHiddenTextarea = function (this: fabric.IText) {
  this.hiddenTextareaContainer = this.canvas?.wrapperEl ?? null;
  initHiddenTextarea.call(this);
};
// The library places the field as if it were in the body. Its place matters, as the window of an input method opens
// there.
IText.prototype._calcTextareaPosition = function (this: fabric.IText) {
  const position = _calcTextareaPosition.call(this);
  if (!this.canvas) return position;
  const { left, top } = this.canvas._offset;
  const moved = (length: string, start: number) => `${Number.parseFloat(length) - start}px`;
  return { ...position, left: moved(position.left, left), top: moved(position.top, top) };
};

export { fabric };
