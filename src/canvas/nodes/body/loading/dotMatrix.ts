import { openDocument } from '@/canvas/model/openDocument';

export interface DotMatrix {
  cols: number;
  rows: number;
  /** Top, right, bottom, left. */
  padding: readonly [number, number, number, number];
}

/** The matrices that move. One frame loop serves them all: a slow wave needs no more than 30 pictures a second. */
const painters = new Set<(time: number) => void>();
/** With more matrices than this in view, all stand still: a wall of runs would otherwise keep half a core busy. */
const mostAnimated = 4;
let pendingFrame = 0;
let paintedAt = 0;

function paintAll(time: number) {
  pendingFrame = requestAnimationFrame(paintAll);
  if (time - paintedAt < 30) return;
  paintedAt = time;
  for (const paint of painters) paint(time);
}

function setAnimated(paint: (time: number) => void, isAnimated: boolean) {
  if (isAnimated) painters.add(paint);
  else painters.delete(paint);
  cancelAnimationFrame(pendingFrame);
  if (painters.size > 0 && painters.size <= mostAnimated) pendingFrame = requestAnimationFrame(paintAll);
}

const atRest = { opacity: 0.3, size: 1.2 };

function waveAt(ms: number, col: number) {
  const crest = (0.5 + 0.5 * Math.sin(ms / 420 - col * 0.26)) ** 3;
  return { opacity: 0.16 + 0.6 * crest, size: 1 + 0.9 * crest };
}

/** Draws for as long as the canvas is in view. Answers how to stop. */
export function startDotMatrix(canvas: HTMLCanvasElement, { cols, rows, padding }: DotMatrix): () => void {
  const context = canvas.getContext('2d');
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
  const startedAt = performance.now();
  const [top, right, bottom, left] = padding;
  let [width, height, scale] = [0, 0, 0];
  let isInView = true;

  /** The zoom comes from the document: measuring the element would lay the page out in every frame. */
  function fitBitmap() {
    const wanted = Math.min(4, Math.max(1, devicePixelRatio * openDocument.viewport.zoom));
    if (Math.abs(wanted - scale) <= scale * 0.05) return;
    scale = wanted;
    canvas.width = Math.round(width * scale);
    canvas.height = Math.round(height * scale);
  }

  function paint(time: number) {
    if (!context || width <= 0 || height <= 0) return;
    fitBitmap();
    context.setTransform(scale, 0, 0, scale, 0, 0);
    context.clearRect(0, 0, width, height);
    context.fillStyle = 'white';
    const [cellWidth, cellHeight] = [(width - left - right) / cols, (height - top - bottom) / rows];
    for (let col = 0; col < cols; col++) {
      const { opacity, size } = reducedMotion.matches ? atRest : waveAt(time - startedAt, col);
      const x = left + cellWidth * (col + 0.5);
      context.globalAlpha = opacity;
      context.beginPath();
      for (let row = 0; row < rows; row++) {
        const y = top + cellHeight * (row + 0.5);
        context.moveTo(x, y);
        context.arc(x, y, 0.75 * size, 0, 2 * Math.PI);
      }
      context.fill();
    }
  }

  function refresh() {
    setAnimated(paint, isInView && !reducedMotion.matches);
    if (isInView) paint(performance.now());
  }

  const sizes = new ResizeObserver(() => {
    [width, height, scale] = [canvas.clientWidth, canvas.clientHeight, 0];
    refresh();
  });
  const views = new IntersectionObserver(entries => {
    isInView = entries.at(-1)?.isIntersecting ?? true;
    refresh();
  });
  sizes.observe(canvas);
  views.observe(canvas);
  reducedMotion.addEventListener('change', refresh);
  return () => {
    sizes.disconnect();
    views.disconnect();
    reducedMotion.removeEventListener('change', refresh);
    setAnimated(paint, false);
  };
}
