import { type PointerEvent, useRef, useState } from 'react';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { clampSpritePosition, defaultSpritePosition, type SpritePosition } from './spritePosition';

/** A press that moves less than this is a click. */
const dragThreshold = 4;

export interface AreaSize {
  width: number;
  height: number;
}

export interface DragListeners {
  onDragStart(): void;
  /** How fast it goes to the right, in pixels for each ms. */
  onDragMove(velocity: number): void;
  onDragEnd(): void;
}

const isPosition = (value: unknown): value is SpritePosition =>
  isRecord(value) && Number.isFinite(value.x) && Number.isFinite(value.y);

const readPosition = () =>
  readJsonSetting<SpritePosition | null>(settingsKeys.agentPosition, isPosition, null);

export const translation = ({ x, y }: SpritePosition): string => `translate(${x}px, ${y}px)`;

/** A floating thing that the user can put anywhere in its area. Until then it follows the right edge. */
export function useSpritePosition({ width, height }: AreaSize, listeners: DragListeners) {
  const ref = useRef<HTMLDivElement>(null);
  const [wanted, setWanted] = useState(readPosition);
  const [dragging, setDragging] = useState(false);
  const press = useRef<{ x: number; y: number; from: SpritePosition; at?: SpritePosition }>(undefined);
  const pace = useRef({ x: 0, time: 0, velocity: 0 });
  const swallowsClick = useRef(false);
  const clamp = (position: SpritePosition) => clampSpritePosition(position, width, height);

  function moveTo(position: SpritePosition) {
    const next = clamp(position);
    setWanted(next);
    writeJsonSetting(settingsKeys.agentPosition, next);
  }
  function velocityAt({ clientX, timeStamp }: PointerEvent): number {
    const { x, time, velocity } = pace.current;
    const now = 0.6 * velocity + (0.4 * (clientX - x)) / Math.max(1, timeStamp - time);
    pace.current = { x: clientX, time: timeStamp, velocity: now };
    return now;
  }
  function end() {
    const at = press.current?.at;
    press.current = undefined;
    if (!at) return;
    setDragging(false);
    swallowsClick.current = true;
    moveTo(at);
    listeners.onDragEnd();
  }

  return {
    /** Where it belongs. A smaller window moves it only for as long as it is small. */
    pos: clamp(wanted ?? defaultSpritePosition(width)),
    /** The user has put it there. */
    isPlaced: wanted !== null,
    dragging,
    ref,
    moveTo,
    /** `from` is where it is shown. */
    startPress(
      { button, clientX, clientY, timeStamp, currentTarget, pointerId }: PointerEvent,
      from: SpritePosition,
    ) {
      if (button !== 0) return;
      swallowsClick.current = false;
      press.current = { x: clientX, y: clientY, from };
      pace.current = { x: clientX, time: timeStamp, velocity: 0 };
      currentTarget.setPointerCapture?.(pointerId);
    },
    dragHandlers: {
      onPointerMove(event: PointerEvent) {
        const start = press.current;
        if (!start) return;
        const [dx, dy] = [event.clientX - start.x, event.clientY - start.y];
        if (!start.at) {
          if (Math.hypot(dx, dy) < dragThreshold) return;
          setDragging(true);
          listeners.onDragStart();
        }
        start.at = clamp({ x: start.from.x + dx, y: start.from.y + dy });
        // React hears of it when it ends.
        if (ref.current) ref.current.style.transform = translation(start.at);
        listeners.onDragMove(velocityAt(event));
      },
      onPointerUp: end,
      onLostPointerCapture: end,
    },
    /** False once, for the click that ends a drag. */
    shouldHandleClick(): boolean {
      const isClick = !swallowsClick.current;
      swallowsClick.current = false;
      return isClick;
    },
  };
}
