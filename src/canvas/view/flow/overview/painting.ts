import type { Size } from '@/canvas/model/records';

/** Turns colours of the style sheets, with their tokens, into those that a 2D context takes. Good for one theme. */
export function createColorResolver(element: HTMLElement): (cssColor: string) => string {
  const known = new Map<string, string>();
  return cssColor => {
    let color = known.get(cssColor);
    if (!color) {
      element.style.color = cssColor;
      color = getComputedStyle(element).color;
      known.set(cssColor, color);
    }
    return color;
  };
}

/** An empty context of this size in CSS pixels. */
export function clearedContext(canvas: HTMLCanvasElement, size: Size): CanvasRenderingContext2D | null {
  const [width, height] = [
    Math.round(size.width * devicePixelRatio),
    Math.round(size.height * devicePixelRatio),
  ];
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  context?.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
  context?.clearRect(0, 0, size.width, size.height);
  return context;
}

/** However often it is asked for, the job runs once before the next paint. */
export function oncePerFrame(job: () => void) {
  let frame = 0;
  return {
    request() {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        job();
      });
    },
    cancel: () => cancelAnimationFrame(frame),
  };
}
