import { RotateCcw } from 'lucide-react';
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef } from 'react';
import type { Point } from '@/canvas/model/records';
import { classNames } from '@/kit/classNames';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { usePointerDrag } from '@/kit/pointerDrag';
import { pointIn } from '@/kit/pointerPlace';
import panel from '../panel/panel.module.css';
import type { useToolDraft } from '../panel/useToolDraft';
import {
  atDirection,
  clampToStage,
  colorTemperatureToHex,
  defaultLighting,
  directionAt,
  type LightingParams,
  lightBeamPath,
  normalizeLighting,
} from './lighting';
import styles from './lighting.module.css';

interface LightStageProps {
  draft: ReturnType<typeof useToolDraft<Partial<LightingParams>>>;
  image: string;
}

const views = [
  { value: 'front', label: '正视' },
  { value: 'perspective', label: '透视' },
] as const;

/** The dust in the light beam, in per cent of the stage. */
const motes = [
  [31, 24],
  [61, 19],
  [45, 31],
  [70, 35],
  [23, 43],
  [77, 49],
  [37, 55],
  [64, 61],
  [28, 65],
  [72, 71],
  [47, 76],
  [58, 40],
  [19, 53],
  [52, 83],
] as const;

const steps: Partial<Record<string, [number, number]>> = {
  ArrowLeft: [-3, 0],
  ArrowRight: [3, 0],
  ArrowUp: [0, -3],
  ArrowDown: [0, 3],
};

/** The picture with a light that the user moves around it. The shown effect only hints at the model's result. */
export function LightStage({ draft, image }: LightStageProps) {
  const stage = useRef<HTMLDivElement>(null);
  const drag = usePointerDrag();
  const { params, setParams, reset } = draft;
  const light = normalizeLighting(params);
  const { handle, rimHandle, rimLight, viewMode, brightness } = light;
  const color = light.customColor ?? colorTemperatureToHex(light.colorTemp);
  const target = viewMode === 'front' ? { x: 50, y: 50 } : { x: 58, y: 54 };

  function moveLight(place: Point) {
    const { x, y } = clampToStage(place);
    setParams({ lightX: x, lightY: y, direction: directionAt({ x, y }, viewMode) });
  }
  function moveRim(place: Point) {
    const { x, y } = clampToStage(place);
    setParams({ rimX: x, rimY: y });
  }
  function follow(event: PointerEvent, onMove: (place: Point) => void) {
    if (event.button !== 0 || !stage.current) return;
    const area = stage.current;
    const move = (pointer: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
      const { x, y } = pointIn(area, pointer);
      onMove({ x: x * 100, y: y * 100 });
    };
    event.stopPropagation();
    move(event);
    drag.start(event, { onMove: move });
  }
  function nudge(event: KeyboardEvent, from: Point, onMove: (place: Point) => void) {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    onMove({ x: from.x + step[0], y: from.y + step[1] });
  }

  const style = {
    '--light': color,
    '--light-x': `${handle.x}%`,
    '--light-y': `${handle.y}%`,
    '--rim-x': `${rimHandle.x}%`,
    '--rim-y': `${rimHandle.y}%`,
    '--power': brightness / 100,
  } as CSSProperties;
  const place = ({ x, y }: Point) => ({ left: `${x}%`, top: `${y}%` });
  return (
    <div
      ref={stage}
      data-stage="lighting"
      className={classNames(panel.stage, styles.stage, styles[viewMode])}
      style={style}
      onPointerDown={event => follow(event, moveLight)}
    >
      <div className={styles.photo}>
        <img src={image} alt="" draggable={false} />
        <i className={styles.shade} />
        <i className={styles.glow} />
        {rimLight && <i className={styles.rim} />}
      </div>
      <svg className={styles.beam} viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden>
        <clipPath id="light-beam">
          <path d={lightBeamPath(handle.x, handle.y, target.x, target.y, 16)} />
        </clipPath>
        <g clipPath="url(#light-beam)">
          <rect width={100} height={100} />
          {motes.map(([x, y]) => (
            <circle key={`${x} ${y}`} cx={x} cy={y} r={0.5} />
          ))}
        </g>
      </svg>
      {rimLight && (
        <button
          type="button"
          aria-label="轮廓光位置"
          title="拖动轮廓光"
          className={classNames(styles.lamp, styles.rimLamp)}
          style={place(rimHandle)}
          onPointerDown={event => follow(event, moveRim)}
          onKeyDown={event => nudge(event, rimHandle, moveRim)}
        />
      )}
      <button
        type="button"
        aria-label="主光位置"
        title="拖动主光"
        className={styles.lamp}
        style={place(handle)}
        onPointerDown={event => follow(event, moveLight)}
        onKeyDown={event => nudge(event, handle, moveLight)}
      />
      <div className={panel.stageTools} onPointerDown={event => event.stopPropagation()}>
        <SegmentedControl
          aria-label="光台视角"
          size="sm"
          value={viewMode}
          options={views}
          // The two views show the same direction at different places.
          onChange={viewMode => setParams({ viewMode, ...atDirection })}
        />
        <IconButton
          label="重置灯光"
          title="重置灯光"
          size="sm"
          className={styles.reset}
          onClick={() => reset({ ...defaultLighting, viewMode })}
        >
          <RotateCcw size={13} />
        </IconButton>
      </div>
    </div>
  );
}
