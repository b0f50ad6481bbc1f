import { useLayoutEffect, useRef } from 'react';
import styles from '../canvasView.module.css';
import { canvasViewport } from './canvasViewport';

const gap = 40;
/** In pixels. Dots that would stand closer give way to every second one. */
const closest = 20;

/** In whole pixels the browser copies the tile, where it would otherwise smooth the whole pane in every frame. */
function placeDots({ style }: HTMLElement) {
  const { x, y, zoom } = canvasViewport.current();
  const step = Math.round(gap * zoom * 2 ** Math.max(0, Math.ceil(Math.log2(closest / (gap * zoom)))));
  style.backgroundSize = `${step}px ${step}px`;
  style.backgroundPosition = `${Math.round(x % step)}px ${Math.round(y % step)}px`;
}

export function Grid() {
  const grid = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => canvasViewport.subscribe(() => grid.current && placeDots(grid.current)), []);
  return <div ref={grid} className={styles.grid} />;
}
