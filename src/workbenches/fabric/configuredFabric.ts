import * as fabric from 'fabric';
import { isDrawingExactly } from './exactDrawing';

const { BaseFabricObject, config, IText } = fabric;

// Positions mean the top left corner, not the centre.
Object.assign(BaseFabricObject.ownDefaults, { originX: 'left', originY: 'top' });

// Filters on the graphics card take a large surface from the start, and give other colours on some cards.
config.configure({ enableGLFiltering: false });

// An object's cache is smaller than a large mark, which would come out blurred. So marks are drawn without one, except
// those that let others through: their fill and stroke must not show through each other.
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

// The field that takes what is typed lies beside the canvas. In the page's body a dialog would take the focus from it.
const { initHiddenTextarea, _calcTextareaPosition } = IText.prototype;
IText.prototype.initHiddenTextarea = function (this: fabric.IText) {
  this.hiddenTextareaContainer = this.canvas?.wrapperEl ?? null;
  initHiddenTextarea.call(this);
};
// It is placed as if it lay in the body; the window of an input method opens where it is.
IText.prototype._calcTextareaPosition = function (this: fabric.IText) {
  const position = _calcTextareaPosition.call(this);
  if (!this.canvas) return position;
  const { left, top } = this.canvas._offset;
  const moved = (length: string, start: number) => `${Number.parseFloat(length) - start}px`;
  return { ...position, left: moved(position.left, left), top: moved(position.top, top) };
};

export { fabric };
