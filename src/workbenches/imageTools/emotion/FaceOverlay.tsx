import { type CSSProperties, type PointerEvent, useRef, useState } from 'react';
import type { Point } from '@/canvas/model/records';
import { usePointerDrag } from '@/kit/pointerDrag';
import { pointInside } from '@/kit/pointerPlace';
import type { FaceBox } from '../../recognition/faces/faceBoxes';
import styles from './emotion.module.css';

interface FaceOverlayProps {
  faces: readonly FaceBox[];
  selected: FaceBox | undefined;
  onSelect(face: FaceBox): void;
  /** Whether the user draws the face's box himself. */
  isManual: boolean;
}

const smallestSide = 0.03;

const boxBetween = (a: Point, b: Point): FaceBox => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
  score: 1,
});

const placeOf = ({ x, y, width, height }: FaceBox): CSSProperties => ({
  left: `${x * 100}%`,
  top: `${y * 100}%`,
  width: `${width * 100}%`,
  height: `${height * 100}%`,
});

/** Lets the user choose one of the faces in a picture. */
export function FaceOverlay({ faces, selected, onSelect, isManual }: FaceOverlayProps) {
  const root = useRef<HTMLDivElement>(null);
  const drag = usePointerDrag();
  const [drawn, setDrawn] = useState<FaceBox>();

  function draw(event: PointerEvent) {
    const area = root.current;
    if (!isManual || event.button !== 0 || !area) return;
    const start = pointInside(area, event);
    let box = boxBetween(start, start);
    drag.start(event, {
      onMove(move) {
        box = boxBetween(start, pointInside(area, move));
        setDrawn(box);
      },
      onEnd(outcome) {
        setDrawn(undefined);
        if (outcome === 'release' && Math.min(box.width, box.height) >= smallestSide) onSelect(box);
      },
    });
  }
  return (
    <div ref={root} className={styles.faces} data-manual={isManual || undefined} onPointerDown={draw}>
      {!isManual &&
        faces.map((face, index) => (
          <button
            key={`${face.x} ${face.y}`}
            type="button"
            aria-label={`人物 ${index + 1}`}
            aria-pressed={face === selected}
            className={styles.face}
            style={placeOf(face)}
            onClick={() => onSelect(face)}
          />
        ))}
      {isManual && selected && <i className={styles.face} data-selected style={placeOf(selected)} />}
      {drawn && <i className={styles.face} data-selected style={placeOf(drawn)} />}
    </div>
  );
}
