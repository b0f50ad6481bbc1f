/*
 * Draws a still set of waves around a middle line and flags the drawing while it can be seen. The
 * paths are built from constants at render time; after mounting, an observer only switches the
 * data-moving attribute on the element, without rendering again.
 */
import { useEffect, useRef } from 'react';
import styles from './sample.module.css';

const [width, height] = [640, 150];
const middle = height / 2;

/**
 * The crest is also the React key, so it must differ between waves. The curve reaches 0.75 of its
 * control offset: crest 60 gives 60 * 1.6 * 0.75 = 72, so it runs from y 3 to 147, inside the
 * height of 150.
 */
const waves = [
  { crest: 60, stroke: 2, opacity: 0.9 },
  { crest: 44, stroke: 1.5, opacity: 0.65 },
  { crest: 30, stroke: 1.5, opacity: 0.45 },
  { crest: 16, stroke: 1, opacity: 0.3 },
];

/** A crest and a trough between two points of the middle line. */
const pathOf = (crest: number) =>
  `M0 ${middle} C${width / 4} ${middle - crest * 1.6} ${width / 4} ${middle - crest * 1.6} ${width / 2} ${middle}` +
  ` S${(width * 3) / 4} ${middle + crest * 1.6} ${width} ${middle}`;

/** Decoration. It moves only while it is on screen. */
export function CloneWaveArt() {
  const drawing = useRef<SVGSVGElement>(null);
  useEffect(() => {
    const element = drawing.current;
    if (!element) return;
    const watcher = new IntersectionObserver(([entry]) =>
      element.toggleAttribute('data-moving', entry?.isIntersecting ?? false),
    );
    watcher.observe(element);
    return () => watcher.disconnect();
  }, []);
  return (
    <svg
      ref={drawing}
      className={styles.waves}
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      aria-hidden
    >
      <line x2={width} y1={middle} y2={middle} opacity={0.2} />
      {waves.map(({ crest, stroke, opacity }) => (
        <path key={crest} d={pathOf(crest)} strokeWidth={stroke} opacity={opacity} />
      ))}
    </svg>
  );
}
