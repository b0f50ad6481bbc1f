import { type PointerEvent, useId } from 'react';
import { usePointerDrag } from '@/kit/pointerDrag';
import { pointInside } from '@/kit/pointerPlace';
import { type FractionRect, fitInUnit } from '@/storage/media/pixels/geometry';
import type { ElementEditItem } from '../items';
import type { Selection } from '../selection/resolveSelection';
import { changeItem, selectItem } from '../session/session';
import styles from './elementEdit.module.css';

interface ItemShapeProps {
  item: ElementEditItem;
  number: number;
  isActive: boolean;
  /** The recognised selection; missing until the element was recognised again. */
  selection?: Selection;
  /** The reading to show in place of the chosen one. */
  previewed?: number;
  imageUrl?: string;
}

const thousandths = ({ left, top, width, height }: FractionRect) => ({
  x: left * 1000,
  y: top * 1000,
  width: width * 1000,
  height: height * 1000,
});

const boxPath = ({ left, top, width, height }: FractionRect) => {
  const [x, y, right, bottom] = [left, top, left + width, top + height].map(value => value * 1000);
  return `M${x} ${y}H${right}V${bottom}H${x}Z`;
};

/** The outline of an item, as an SVG path in thousandths of the picture. */
function outlineOf({ input, bbox }: ElementEditItem, selection?: Selection, previewed?: number): string {
  if (input.tool === 'brush')
    return `M${input.stroke.map(({ x, y }) => `${x * 1000} ${y * 1000}`).join('L')}Z`;
  return selection?.candidates[previewed ?? selection.chosen]?.outline || boxPath(bbox);
}

/** Draws a selected element with its number, and its new place if it is moved. */
export function ItemShape({ item, number, isActive, selection, previewed, imageUrl }: ItemShapeProps) {
  const clipId = useId();
  const drag = usePointerDrag();
  const { bbox, target, name } = item;
  const outline = outlineOf(item, selection, previewed);

  function dragTarget(event: PointerEvent<SVGElement>) {
    if (event.button !== 0 || !target) return;
    event.stopPropagation();
    const area = event.currentTarget.ownerSVGElement;
    if (!area) return;
    const start = pointInside(area, event);
    drag.start(event, {
      onMove(move) {
        const point = pointInside(area, move);
        const [left, top] = [target.left + point.x - start.x, target.top + point.y - start.y];
        changeItem(item.id, { target: fitInUnit({ ...target, left, top }) });
      },
      onEnd: outcome => outcome === 'cancel' && changeItem(item.id, { target }),
    });
  }

  const centre = (rect: FractionRect) => [
    (rect.left + rect.width / 2) * 1000,
    (rect.top + rect.height / 2) * 1000,
  ];
  const [fromX, fromY] = centre(bbox);
  const [toX, toY] = target ? centre(target) : [fromX, fromY];
  const scale = target ? [target.width / bbox.width, target.height / bbox.height] : [1, 1];
  const [scaleX = 1, scaleY = 1] = scale;
  return (
    <>
      <svg className={styles.shapes} viewBox="0 0 1000 1000" preserveAspectRatio="none" aria-hidden>
        <path className={styles.halo} d={outline} data-active={isActive || undefined} />
        <path className={styles.outline} d={outline} data-moved={target !== undefined} />
        {target && (
          <>
            <line className={styles.way} x1={fromX} y1={fromY} x2={toX} y2={toY} />
            <clipPath id={clipId}>
              <path d={outline} />
            </clipPath>
            <g
              transform={`translate(${target.left * 1000} ${target.top * 1000}) scale(${scaleX} ${scaleY}) translate(${-bbox.left * 1000} ${-bbox.top * 1000})`}
            >
              <image
                href={imageUrl}
                width="1000"
                height="1000"
                preserveAspectRatio="none"
                clipPath={`url(#${clipId})`}
              />
            </g>
            <rect
              className={styles.target}
              data-testid="element-edit-target"
              {...thousandths(target)}
              onPointerDown={dragTarget}
            />
          </>
        )}
      </svg>
      <button
        type="button"
        className={styles.badge}
        data-active={isActive || undefined}
        style={{ left: `${bbox.left * 100}%`, top: `${bbox.top * 100}%` }}
        aria-label={`${number} ${name}`}
        onPointerDown={event => event.stopPropagation()}
        onClick={() => selectItem(item.id)}
      >
        {number}
      </button>
    </>
  );
}
