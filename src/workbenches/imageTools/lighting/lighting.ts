import type { Point } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';

/** The directions of light, and their words for image models. Places are per cent of the light stage. */

export type LightView = 'front' | 'perspective';

export interface LightingParams {
  direction: string;
  /** The place to which the user has dragged the light; missing while it is at its direction's own place. */
  lightX?: number;
  lightY?: number;
  brightness: number;
  /** The colour temperature in kelvin. */
  colorTemp: number;
  /** A colour as "#rrggbb", which replaces the temperature. */
  customColor?: string;
  rimLight: boolean;
  rimX?: number;
  rimY?: number;
  smartMode: boolean;
  viewMode: LightView;
}

export const defaultLighting: LightingParams = {
  direction: 'front',
  brightness: 50,
  colorTemp: 5600,
  rimLight: false,
  smartMode: false,
  viewMode: 'front',
};

export const colorTempBounds = { min: 2000, max: 10_000 };

interface LightDirection {
  id: string;
  label: string;
  /** The direction in the prompt's words. */
  words: string;
  places: Record<LightView, Point>;
}

const direction = (id: string, label: string, words: string, front: Point, perspective: Point) => ({
  id,
  label,
  words,
  places: { front, perspective },
});

const frontDirection: LightDirection = direction(
  'front',
  '正面',
  '主光从正前方照向主体，受光均匀柔和',
  { x: 50, y: 50 },
  { x: 18, y: 62 },
);

export const lightDirections: readonly LightDirection[] = [
  frontDirection,
  direction('left', '左侧', '主光从画面左侧照向主体，右侧形成明确阴影', { x: 9, y: 50 }, { x: 42, y: 86 }),
  direction('right', '右侧', '主光从画面右侧照向主体，左侧形成明确阴影', { x: 91, y: 50 }, { x: 62, y: 24 }),
  direction('top', '顶部', '主光从主体正上方向下照射，形成顶光', { x: 50, y: 20 }, { x: 40, y: 14 }),
  direction('topLeft', '左上', '主光从画面左上方斜照主体', { x: 17, y: 17 }, { x: 20, y: 30 }),
  direction('topRight', '右上', '主光从画面右上方斜照主体', { x: 83, y: 17 }, { x: 52, y: 8 }),
  direction('bottom', '底部', '主光从主体下方向上照射，形成脚光', { x: 50, y: 91 }, { x: 28, y: 92 }),
  direction('back', '逆光', '主光从主体背后射向镜头，形成逆光与明亮轮廓', { x: 50, y: 4 }, { x: 88, y: 30 }),
];

const directionOf = (id: string) => lightDirections.find(known => known.id === id) ?? frontDirection;

const apart = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/** The name of the direction for a place on the stage. */
export const directionAt = (place: Point, view: LightView): string =>
  lightDirections.reduce((nearest, other) =>
    apart(other.places[view], place) < apart(nearest.places[view], place) ? other : nearest,
  ).id;

const rimPlacements = [
  { id: 'left', label: '左', angle: 180 },
  { id: 'topLeft', label: '左上', angle: 225 },
  { id: 'top', label: '上', angle: 270 },
  { id: 'topRight', label: '右上', angle: 315 },
  { id: 'right', label: '右', angle: 0 },
  { id: 'bottomRight', label: '右下', angle: 45 },
  { id: 'bottomLeft', label: '左下', angle: 135 },
] as const;

const middle: Point = { x: 50, y: 50 };

function rimPlacementOf({ x, y }: Point): (typeof rimPlacements)[number] {
  const angle = (Math.atan2(y - middle.y, x - middle.x) * 180) / Math.PI;
  const turn = (to: number) => Math.abs(((angle - to + 540) % 360) - 180);
  return rimPlacements.reduce((nearest, other) =>
    turn(other.angle) < turn(nearest.angle) ? other : nearest,
  );
}

/** For a light that stands where its direction says. */
export const atDirection = { lightX: undefined, lightY: undefined };

/** Keeps a light within the stage, so that it can be grabbed again. */
export const clampToStage = ({ x, y }: Point): Point => ({ x: clamp(x, 4, 96), y: clamp(y, 4, 96) });

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

const within = (value: number, { min, max }: { min: number; max: number }) =>
  Math.round(clamp(value, min, max));

/** Completes and checks stored or requested settings. */
export function normalizeLighting(given: Partial<LightingParams>) {
  const params = { ...defaultLighting, ...given };
  const { lightX, lightY, rimX, rimY, brightness, colorTemp, customColor, rimLight, smartMode } = params;
  const viewMode: LightView = params.viewMode === 'front' ? 'front' : 'perspective';
  const { id, places } = directionOf(params.direction);
  const isPlaced = isNumber(lightX) && isNumber(lightY);
  const handle = isPlaced ? clampToStage({ x: lightX, y: lightY }) : places[viewMode];
  // By default the second light is opposite the main one.
  const across = { x: handle.x > 50 ? 12 : 88, y: 28 };
  const rimHandle = isNumber(rimX) && isNumber(rimY) ? clampToStage({ x: rimX, y: rimY }) : across;
  return {
    direction: id,
    handle,
    brightness: isNumber(brightness) ? within(brightness, { min: 0, max: 100 }) : defaultLighting.brightness,
    colorTemp: within(Number(colorTemp) || defaultLighting.colorTemp, colorTempBounds),
    customColor: customColor || undefined,
    rimLight,
    rimHandle,
    rimPlacement: rimPlacementOf(rimHandle).id,
    smartMode,
    viewMode,
  };
}

function colourPhrase({ customColor, colorTemp }: ReturnType<typeof normalizeLighting>): string {
  if (customColor) return `灯光整体带有自定义色调(接近 ${customColor.toLowerCase()})`;
  if (colorTemp <= 3500) return `约 ${colorTemp}K 的暖色温灯光`;
  return `约 ${colorTemp}K 的${colorTemp < 6000 ? '自然中性' : '冷'}色温灯光`;
}

export function buildLightingPrompt(params: Partial<LightingParams>): string {
  const light = normalizeLighting(params);
  return [
    light.smartMode && '智能分析场景与人物后，',
    `基于参考图进行专业摄影打光重绘：${directionOf(light.direction).words}，整体亮度约 ${light.brightness}%，`,
    colourPhrase(light),
    '。严格保持主体身份、五官、服装、姿态与构图不变，仅调整光照、阴影与环境明暗关系。',
    light.rimLight && `增加轮廓光，自画面${rimPlacementOf(light.rimHandle).label}背侧投射，勾勒主体边缘。`,
    '写实摄影质感，自然皮肤光影，无多余文字水印。',
  ]
    .filter(Boolean)
    .join('');
}

/** The colour of a glowing body at a temperature, by the usual approximation. */
export function colorTemperatureToHex(kelvin: number): string {
  const { min, max } = colorTempBounds;
  const t = clamp(kelvin || defaultLighting.colorTemp, min, max) / 100;
  const red = t <= 66 ? 255 : 329.698727446 * (t - 60) ** -0.1332047592;
  const green =
    t <= 66 ? 99.4708025861 * Math.log(t) - 161.1195681661 : 288.1221695283 * (t - 60) ** -0.0755148492;
  const blue = t >= 66 ? 255 : t <= 19 ? 0 : 138.5177312231 * Math.log(t - 10) - 305.0447927307;
  const digits = [red, green, blue].map(value =>
    clamp(Math.round(value), 0, 255).toString(16).padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}

/** The outline of a beam, as an SVG path: from a point at its source to a round end. */
export function lightBeamPath(
  sourceX: number,
  sourceY: number,
  targetX: number,
  targetY: number,
  halfWidth: number,
): string {
  const length = Math.hypot(targetX - sourceX, targetY - sourceY);
  const [ux, uy] = length > 0 ? [(targetX - sourceX) / length, (targetY - sourceY) / length] : [0, 1];
  const point = (x: number, y: number) => [x, y].map(value => String(Number(value.toFixed(3)) + 0)).join(' ');
  const side = (sign: number) => point(targetX - sign * uy * halfWidth, targetY + sign * ux * halfWidth);
  const end = point(targetX + 0.6 * halfWidth * ux, targetY + 0.6 * halfWidth * uy);
  return `M ${point(sourceX, sourceY)} L ${side(1)} Q ${end} ${side(-1)} Z`;
}
