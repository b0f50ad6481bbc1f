/** Whatever draws a part of the picture draws on the page's canvases and on offscreen ones alike. */
export type Context2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
