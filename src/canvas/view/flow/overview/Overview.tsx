import { useLayoutEffect, useRef } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { together } from '@/common/together';
import { themeStore } from '@/kit/theme/themeStore';
import styles from '../canvasView.module.css';
import { projection } from '../projection/projection';
import { canvasViewport } from '../viewport/canvasViewport';
import { clearedContext, createColorResolver, oncePerFrame } from './painting';
import { paintOverview } from './paintOverview';
import { createTinyPictures } from './tinyPictures';

/** Changed nodes and finished thumbnails wait this long at most before the overview shows them. */
const contentDelayMs = 250;

function startOverview(canvas: HTMLCanvasElement): () => void {
  let color = createColorResolver(canvas);
  let contentTimer: ReturnType<typeof setTimeout> | undefined;
  const pictures = createTinyPictures(paintSoon);
  const painting = oncePerFrame(() => pictures.during(paint));

  function paint() {
    canvas.hidden = !projection.getSnapshot().isOverview;
    const context = !canvas.hidden && clearedContext(canvas, canvasViewport.size());
    if (!context) return;
    paintOverview(context, {
      layout: projection.layout(),
      boxOf: projection.boxOf,
      viewport: canvasViewport.current(),
      view: canvasViewport.visibleBox(),
      nodeOf: openDocument.node,
      pictureOf: pictures.get,
      color,
    });
  }

  function paintNext() {
    if (projection.getSnapshot().isOverview || !canvas.hidden) painting.request();
  }

  function paintSoon() {
    contentTimer ??= setTimeout(() => {
      contentTimer = undefined;
      paintNext();
    }, contentDelayMs);
  }

  paintNext();
  return together(
    projection.subscribe(paintNext),
    canvasViewport.subscribe(paintNext),
    openDocument.subscribe('nodes', paintSoon),
    themeStore.subscribe(() => {
      color = createColorResolver(canvas);
      paintNext();
    }),
    painting.cancel,
    pictures.close,
    () => clearTimeout(contentTimer),
  );
}

/** Stands in for the nodes while hundreds are in view: as elements they would cost many frames each time. */
export function Overview() {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => (canvas.current ? startOverview(canvas.current) : undefined), []);
  return <canvas ref={canvas} className={styles.overview} data-overview hidden />;
}
