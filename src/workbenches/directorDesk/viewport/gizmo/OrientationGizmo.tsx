/*
 * Draws the six axis directions as buttons around the middle of a small square, placed afresh
 * whenever the shown view changes. A click computes the view along that axis with snapToAxis and
 * passes it to setFreeView.
 */
import type { Vec3 } from '../../records';
import { setFreeView } from '../view/freeView';
import { useShownView } from '../view/shownView';
import styles from './gizmo.module.css';
import { axisButtonPlacement, axisButtonSize, snapToAxis } from './orientation';

/**
 * The positive axes alone have a letter. It also decides which axes get a line from the middle and
 * which buttons are marked as positive.
 */
const axes: readonly { direction: Vec3; name: string; label: string; color: string; letter?: string }[] = [
  { direction: [1, 0, 0], name: 'X+', label: '切换到 X 正向视图', color: '#E56C5B', letter: 'X' },
  { direction: [0, 1, 0], name: 'Y+', label: '切换到 Y 正向视图', color: '#6CDB7A', letter: 'Y' },
  { direction: [0, 0, 1], name: 'Z+', label: '切换到 Z 正向视图', color: '#7AA7FF', letter: 'Z' },
  { direction: [-1, 0, 0], name: 'X-', label: '切换到 X 反向视图', color: '#E56C5B' },
  { direction: [0, -1, 0], name: 'Y-', label: '切换到 Y 反向视图', color: '#6CDB7A' },
  { direction: [0, 0, -1], name: 'Z-', label: '切换到 Z 反向视图', color: '#7AA7FF' },
];

/**
 * Shows the view's orientation, and turns the view along an axis on a click. Six buttons and three lines need no 3D
 * canvas of their own.
 */
export function OrientationGizmo({ rightOffset }: { rightOffset: number }) {
  const view = useShownView();
  // Seen from straight along Z+, the button of X+ lands at left 57.5 and top 32.5 with z-index
  // 100. Z+ sits in the middle with 200, above Z- with 0.
  const placed = axes.map(axis => ({ ...axis, at: axisButtonPlacement(view, axis.direction) }));
  // Placements are the buttons' top left corners, so half a button leads to the centre: 57.5 + 7.5
  // ends the line of X+ at 65.
  const half = axisButtonSize / 2;
  return (
    <section aria-label="3D视口原生坐标控件" className={styles.gizmo} style={{ right: rightOffset }}>
      <svg aria-hidden viewBox="0 0 80 80">
        {placed.map(
          ({ name, letter, color, at }) =>
            letter && (
              <line key={name} x1={40} y1={40} x2={at.left + half} y2={at.top + half} stroke={color} />
            ),
        )}
      </svg>
      <section aria-label="3D视口坐标切换按钮">
        {placed.map(({ name, direction, label, letter, color, at }) => (
          <button
            key={name}
            type="button"
            aria-label={label}
            data-positive={letter && true}
            style={{ ...at, '--axis': color } as React.CSSProperties}
            onClick={() => setFreeView(snapToAxis(view, direction))}
          >
            {letter}
          </button>
        ))}
      </section>
    </section>
  );
}
