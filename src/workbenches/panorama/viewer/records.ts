import type { CanvasNodeData } from '@/canvas/model/records';
import { clamp, firstFree } from '@/common/numbers';
import { trimmedText } from '@/common/texts';
import { type PanoramaMode, panoramaModeOf } from '../records';

/** The state of the viewer: its picture and the view. */
export interface PanoramaViewerState {
  nodeId: string;
  mode: PanoramaMode;
  source: string;
  /** The sources for the two modes. With both, the user can switch between them. */
  panoramaSource?: string;
  wideImageSource?: string;
  projection: 'equirectangular' | 'long-strip';
  /** The horizontal direction, in degrees in "ve720" and in radians in "long-strip". */
  yaw: number;
  /** The vertical direction in degrees. */
  pitch: number;
  fov: number;
}

export interface SphereView {
  /** The horizontal direction in degrees. It may exceed 360, as the user can turn round several times. */
  yaw: number;
  pitch: number;
  /** The vertical angle of view, in degrees. */
  fov: number;
}

export const fovRange = { min: 35, max: 100 };
export const clampPitch = (pitch: number) => Math.min(80, Math.max(-80, pitch));
export const clampFov = (fov: number) => Math.min(fovRange.max, Math.max(fovRange.min, fov));
export const zoomPercent = (fov: number) => Math.round((75 / fov) * 100);

const numberOf = (value: unknown, fallback: number) => (Number.isFinite(value) ? Number(value) : fallback);

/** The viewer's first state for a node. `shown` is the requested picture; by default the node's own. */
export function viewerStateOf(nodeId: string, data: CanvasNodeData, shown = ''): PanoramaViewerState {
  const panoramaSource = trimmedText(data.panoramaSource) || undefined;
  const wideImageSource = trimmedText(data.wideImageSource) || undefined;
  const mode = panoramaModeOf(data.panoramaMode);
  const own = mode === 'long-strip' ? wideImageSource || panoramaSource : panoramaSource || wideImageSource;
  // The picture's seam lies at 0, so the first visit begins at 180, the picture's centre.
  const yaw = numberOf(data.panoramaYaw, 0) || 180;
  return {
    nodeId,
    mode,
    source: shown || own || '',
    // A picture that isn't the node's own exists for one mode only.
    ...(!shown || shown === panoramaSource || shown === wideImageSource
      ? { panoramaSource, wideImageSource }
      : {}),
    projection: mode === 'long-strip' ? 'long-strip' : 'equirectangular',
    yaw: mode === 've720' ? yaw : (yaw * Math.PI) / 180,
    pitch: numberOf(data.panoramaPitch, 0),
    fov: clampFov(numberOf(data.panoramaFov, 75)),
  };
}

/** Switches to the other mode, and keeps the direction. */
export function inMode(state: PanoramaViewerState, mode: PanoramaMode): PanoramaViewerState {
  if (mode === state.mode) return state;
  const isStrip = mode === 'long-strip';
  return {
    ...state,
    mode,
    source: (isStrip ? state.wideImageSource : state.panoramaSource) || state.source,
    projection: isStrip ? 'long-strip' : 'equirectangular',
    yaw: isStrip ? (state.yaw * Math.PI) / 180 : (state.yaw * 180) / Math.PI,
  };
}

const wrap = (value: number, turn: number) => ((value % turn) + turn) % turn;
const heading = (degrees: number) =>
  ((Math.round(wrap(degrees, 360) * 10) / 10) % 360).toFixed(1).padStart(5, '0');

export function sphereHud({ yaw, pitch, fov }: SphereView): string {
  const tilt = Math.abs(pitch).toFixed(1).padStart(4, '0');
  return `HDG ${heading(yaw)}° · PITCH ${pitch < -0.05 ? '−' : ''}${tilt}° · FOV ${Math.round(fov)}°`;
}

const yawRatioOf = (radians: number) => wrap(radians / (2 * Math.PI), 1);
export const stripHud = (radians: number, fov: number) =>
  `YAW ${heading(360 * yawRatioOf(radians))}° · VFOV ${Math.round(fov)}° · 取景器`;

/** The height of a strip's picture, as the heights of mannequins count it. */
export const mannequinSpace = 507;
export const footY = (height: number) => clamp(height, -220, 80);

/** A mannequin on a strip. */
export interface LongStripActor {
  id: string;
  name: string;
  /** The place around the strip, from 0 to 1. */
  yawRatio: number;
  /** The height of its feet above the middle of the picture, which counts as `mannequinSpace` high. */
  baseY: number;
  scale: number;
  color: string;
  rotationDeg: number;
}

export const actorColors = ['#f8fafc', '#67e8f9', '#fda4af', '#fde68a', '#86efac', '#c4b5fd'];

export const moveActor = (
  { yawRatio, baseY }: Pick<LongStripActor, 'yawRatio' | 'baseY'>,
  { x, y }: { x: number; y: number },
  width: number,
) => ({
  yawRatio: wrap(yawRatio - (x / width) * 0.35, 1),
  baseY: footY(baseY - 0.9 * y),
});

export const newActor = (yaw: number, others: readonly LongStripActor[], baseY = -150): LongStripActor => ({
  id: `long-strip-actor-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`,
  name: `假人${firstFree(number => others.some(({ name }) => name === `假人${number}`))}`,
  yawRatio: yawRatioOf(yaw),
  baseY,
  scale: 1,
  color: '#f8fafc',
  rotationDeg: 0,
});

export const captureFrames = {
  none: '整个画面',
  '16:9': '16:9',
  '9:16': '9:16',
  '2.35:1': '2.35:1',
} as const;
export type CaptureFrame = keyof typeof captureFrames;
export const frameShapes: Record<CaptureFrame, number | undefined> = {
  none: undefined,
  '16:9': 16 / 9,
  '9:16': 9 / 16,
  '2.35:1': 2.35,
};
