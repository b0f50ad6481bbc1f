import { clamp } from '@/common/numbers';

/** The camera's position around the subject. */

export interface MultiAngleParams {
  /** The rotation around the subject in degrees: positive to the left, 180 behind it. */
  rotation: number;
  /** The tilt in degrees; positive looks down. */
  tilt: number;
  zoom: number;
  wideAngle: boolean;
  promptEnabled?: boolean;
  extraPrompt?: string;
}

export const defaultMultiAngle: MultiAngleParams = { rotation: 0, tilt: 0, zoom: 0, wideAngle: false };

export const angleRanges = {
  rotation: { min: -180, max: 180 },
  tilt: { min: -60, max: 60 },
  zoom: { min: -100, max: 100 },
} as const;

export const clampAngle = (name: keyof typeof angleRanges, value: number): number =>
  Math.round(clamp(value || 0, angleRanges[name].min, angleRanges[name].max));

/** The names of shots, each with the zoom from which it counts. */
const shots = [
  { name: '远景', from: -100 },
  { name: '全景', from: -60 },
  // Whoever only turns the figure says nothing about its size.
  { name: '与原图相同', from: -5 },
  { name: '中景', from: 6 },
  { name: '近景', from: 21 },
  { name: '特写', from: 61 },
] as const;

export const shotNames: readonly string[] = shots.map(({ name }) => name);

export const shotNameOf = (zoom: number): string =>
  shots.findLast(({ from }) => clampAngle('zoom', zoom) >= from)?.name ?? '与原图相同';

/** A zoom for the name of a shot. */
export function zoomOfShot(name: string): number {
  const index = shots.findIndex(shot => shot.name === name);
  const from = shots[index]?.from ?? -5;
  const next = shots[index + 1]?.from ?? 101;
  return Math.round((from + next - 1) / 2);
}

function rotationPhrase(rotation: number): string {
  if (rotation === 0) return '正面视角';
  if (Math.abs(rotation) >= 170) return '背面视角（约 180°）';
  return `相机向${rotation > 0 ? '左' : '右'}环绕约 ${Math.abs(rotation)}°`;
}

const tiltPhrase = (tilt: number) =>
  tilt === 0 ? '平视' : `${tilt > 0 ? '俯视' : '仰视'}约 ${Math.abs(tilt)}°`;

export function buildMultiAnglePrompt(params: MultiAngleParams): string {
  const { wideAngle, promptEnabled, extraPrompt = '' } = params;
  const [rotation, tilt] = [clampAngle('rotation', params.rotation), clampAngle('tilt', params.tilt)];
  return [
    `基于参考图进行同一主体多角度摄影重绘：${rotationPhrase(rotation)}，${tiltPhrase(tilt)}，景别为${shotNameOf(params.zoom)}`,
    wideAngle && '，使用广角镜头，透视夸张、空间感强',
    '。严格保持主体身份、五官、服饰、材质与细节一致，仅改变观察角度与构图。画面清晰写实，透视自然，无文字水印',
    promptEnabled && extraPrompt.trim() && `。补充要求：${extraPrompt.trim()}`,
  ]
    .filter(Boolean)
    .join('');
}
