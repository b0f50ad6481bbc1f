/*
 * Shows the picture turned and mirrored on the stage and lets the user drag its corners to turn
 * it. A press on a handle records the starting angle, the centre and the pointer's place; each
 * move then derives a new angle from these and hands it to the api. The new angle comes back
 * through the api and sets the turn of the box.
 */
import { type PointerEvent, useRef, useState } from 'react';
import type { Point } from '@/canvas/model/records';
import { containScale, StageBox, type StageProps, useStagePicture } from '../stage';
import stageStyles from '../stage.module.css';
import styles from './rotation.module.css';
import { draggedAngle, normalizeAngle, turnedBounds, turningMatrix, wholePicture } from './turning';

const corners = [
  { left: 0, top: 0 },
  { left: '100%', top: 0 },
  { left: '100%', top: '100%' },
  { left: 0, top: '100%' },
];

/**
 * Turning and mirroring are left to the CSS of the box and the clip; in the matrix as well they
 * would apply twice.
 */
const unturned = { angle: 0, flipH: false, flipV: false };

/** The angle, counted on from the last one, so that a step from 180° to -90° is seen as a quarter turn. */
function useContinuousAngle(angle: number): number {
  const [shown, setShown] = useState(angle);
  // From 180 to -90 the difference is -270, normalized to 90, so the shown angle goes on to 270
  // instead of swinging back.
  const travel = normalizeAngle(angle - shown);
  // Setting state while rendering makes React render again at once. The travel is then 0, which
  // ends the loop.
  if (travel !== 0) setShown(shown + travel);
  return shown;
}

/** The picture as it will be saved, with handles at its corners to turn it by. */
export function RotateStage({ api, node, sourceSize }: StageProps) {
  const picture = useStagePicture(api.source);
  const shownAngle = useContinuousAngle(api.angle);
  const boxRef = useRef<HTMLDivElement>(null);
  const [drag, setDrag] = useState<{ angle: number; centre: Point; from: Point }>();
  const content = api.contentRect ?? wholePicture(sourceSize);
  const scale = containScale(node.size, sourceSize);
  const box = { width: content.width * scale, height: content.height * scale };
  // The values come in the order a to f, as CSS matrix() takes them.
  const upright = Object.values(turningMatrix(content, unturned, { ...box, scale }));

  function grab({ currentTarget, pointerId, clientX: x, clientY: y }: PointerEvent) {
    const seen = boxRef.current?.getBoundingClientRect();
    if (!seen || api.saving) return;
    // With the capture, moves reach the handle even when the pointer has left it, and losing it
    // ends the drag.
    currentTarget.setPointerCapture(pointerId);
    // Kept unchanged for the whole drag: as each move counts from this start, rounding to whole
    // degrees doesn't add up.
    setDrag({
      angle: api.angle,
      centre: { x: seen.x + seen.width / 2, y: seen.y + seen.height / 2 },
      from: { x, y },
    });
  }

  function turn({ clientX: x, clientY: y }: PointerEvent) {
    if (drag) api.change({ angle: draggedAngle(drag.angle, drag.centre, drag.from, { x, y }) });
  }

  return (
    <StageBox node={node} replacesBody={picture !== undefined}>
      {picture && (
        <div
          className={`${stageStyles.sheet} ${styles.frame}`}
          style={turnedBounds(box, api.angle)}
          data-ground="chequered"
          data-dragging={drag && true}
        >
          <div ref={boxRef} className={styles.box} style={{ ...box, rotate: `${shownAngle}deg` }}>
            <div className={styles.clip} style={{ scale: `${api.flipH ? -1 : 1} ${api.flipV ? -1 : 1}` }}>
              <img
                src={picture}
                alt=""
                draggable={false}
                style={{ ...sourceSize, transform: `matrix(${upright})` }}
              />
            </div>
            {corners.map((corner, at) => (
              <button
                key={at}
                type="button"
                tabIndex={-1}
                aria-label="拖动旋转"
                title="拖动旋转"
                className={styles.handle}
                style={corner}
                onPointerDown={grab}
                onPointerMove={turn}
                onLostPointerCapture={() => setDrag(undefined)}
              />
            ))}
          </div>
        </div>
      )}
    </StageBox>
  );
}
