/*
 * Lets the user draw over a picture or a blank sheet. A press commits an open text, opens one, or
 * starts a stroke. The stroke lives in a ref while moves extend and repaint it, and goes into the
 * shared edit state when the pointer capture ends. Marks are stored in displayed pixels; the
 * canvas alone is denser.
 */
import { type PointerEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { containScale, StageBox, type StageProps, useStagePicture } from '../stage';
import stageStyles from '../stage.module.css';
import {
  drawAnnotation,
  extendMark,
  finishMark,
  type StrokeMark,
  startMark,
  textMarkAt,
} from './annotations';
import styles from './drawing.module.css';
import { addAnnotation, commitText, selectedText } from './drawingHistory';
import { TextEntryField } from './TextEntryField';

/** The layer has more pixels than the node, so that marks stay sharp when the user zooms in to place them. */
const layerEdge = 1600;

/** The picture, or a sketch's white sheet, with the layer of marks over it. */
export function AnnotateStage({ api, node, sourceSize }: StageProps) {
  const isSketch = api.editMode === 'sketch';
  const picture = useStagePicture(isSketch ? undefined : api.source);
  const scale = containScale(node.size, sourceSize);
  const shown = { width: sourceSize.width * scale, height: sourceSize.height * scale };
  // Shown at 400 by 300, the density is 1600 / 400 = 4 and the canvas has 1600 by 1200 pixels. It
  // never falls below 1.
  const density = Math.max(1, layerEdge / Math.max(shown.width, shown.height));
  // Held in state, not in a ref, so that attaching the canvas causes a render in which there is a
  // context to paint on.
  const [layer, setLayer] = useState<HTMLCanvasElement | null>(null);
  const context = layer?.getContext('2d');
  // The mark under the pointer grows with every move. React hears of it when it is done.
  const inProgress = useRef<StrokeMark>(undefined);

  // An effect event reads the current `api` without making it a dependency, so the width is
  // reported on mount and when it changes, not on each render.
  const reportWidth = useEffectEvent((displayedWidth: number) => api.change({ displayedWidth }));
  useEffect(() => reportWidth(shown.width), [shown.width]);

  function redraw() {
    if (!context) return;
    context.clearRect(0, 0, context.canvas.width, context.canvas.height);
    // The text being edited is skipped, since the entry field shows it in the same place.
    const typedOver = selectedText(api);
    for (const mark of [...api.annotations, inProgress.current]) {
      if (mark && mark !== typedOver) drawAnnotation(context, mark, density);
    }
  }
  // Runs after every render, before the browser paints: a changed width or height attribute wipes
  // a canvas, and the marks may have changed too.
  useLayoutEffect(redraw);

  function pointOf({ clientX, clientY, currentTarget }: PointerEvent) {
    const { left, top, width } = currentTarget.getBoundingClientRect();
    // The measured box includes the zoom of the canvas view. If 400 pixels appear as 800, zoom is
    // 2, and a pointer 100 from the left edge is at x 50.
    const zoom = width / shown.width;
    return { x: (clientX - left) / zoom, y: (clientY - top) / zoom };
  }

  function press(event: PointerEvent) {
    if (event.button !== 0 || api.saving || !context) return;
    // With a text open, a press does no more than commit it; the next one draws.
    if (api.textEntry) return api.change(commitText);
    const point = pointOf(event);
    // The eraser skips the search for texts, so it can rub across one instead of opening it.
    const index = api.currentTool === 'eraser' ? -1 : textMarkAt(context, api.annotations, point);
    const hit = api.annotations[index];
    if (hit?.kind === 'text')
      return api.change({ textEntry: { x: hit.x, y: hit.y, value: hit.text, index } });
    if (api.currentTool === 'text') return api.change({ textEntry: { ...point, value: '', index: null } });
    // Undo is the editor's again, not that of a field elsewhere.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // Capture keeps the moves coming when the pointer leaves the canvas. Its loss is what calls
    // `release`, so a cancelled pointer ends the stroke as well.
    event.currentTarget.setPointerCapture(event.pointerId);
    inProgress.current = startMark(api.currentTool, point, {
      color: api.currentColor,
      width: api.currentWidth,
    });
  }

  function move(event: PointerEvent) {
    if (!inProgress.current) return;
    inProgress.current = extendMark(inProgress.current, pointOf(event));
    redraw();
  }

  function release() {
    const mark = inProgress.current && finishMark(inProgress.current);
    // Cleared before the mark is added, or the next repaint would draw it twice.
    inProgress.current = undefined;
    // A dropped mark changes no state and causes no render, so its traces have to be wiped by
    // hand.
    if (mark) api.change(drawing => addAnnotation(drawing, mark));
    else redraw();
  }

  // Until the picture is there, this is undefined and the node's own body stays in view.
  const ground = isSketch ? 'white' : picture && 'chequered';
  return (
    <StageBox node={node} replacesBody={ground !== undefined}>
      <div className={stageStyles.sheet} style={shown} data-ground={ground}>
        {picture && <img className={styles.picture} src={picture} alt="" draggable={false} />}
        <canvas
          ref={setLayer}
          className={styles.layer}
          width={Math.max(1, Math.round(shown.width * density))}
          height={Math.max(1, Math.round(shown.height * density))}
          // The focus would leave a text entry that this very press has opened.
          onMouseDown={event => event.preventDefault()}
          onPointerDown={press}
          onPointerMove={move}
          onLostPointerCapture={release}
        />
        {api.textEntry && <TextEntryField api={api} entry={api.textEntry} layerWidth={shown.width} />}
      </div>
    </StageBox>
  );
}
