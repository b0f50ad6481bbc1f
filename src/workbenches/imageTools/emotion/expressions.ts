import type { EmotionPreset } from '@/generation/commands/neighbours';

/** The parameters of a drawn face in the atlas. Missing ones are those of a calm face. */
export interface FaceValues {
  /** The height of the brows, from -1 (lowered) to 1 (raised). */
  brow?: number;
  /** The slope of the brows, from -1 (inner ends up, as in grief) to 1 (inner ends down, as in anger). */
  frown?: number;
  /** How much higher the brow on the right is. */
  doubt?: number;
  /** The opening of the eyes: 0 closed, 1 calm, 1.5 wide open. */
  lid?: number;
  /** How far the lower lids come up, from 0 to 1. */
  squint?: number;
  gaze?: readonly [x: number, y: number];
  /** The height of the mouth's corners, from -1 (down) to 1 (up). */
  corners?: number;
  /** How much higher the mouth's right corner is. */
  smirk?: number;
  /** The opening of the mouth, from 0 to 1. */
  open?: number;
  /** The width of the mouth; 1 is calm. */
  width?: number;
  teeth?: boolean;
  tears?: boolean;
}

interface Expression extends Omit<EmotionPreset, 'row' | 'col'> {
  face: FaceValues;
}

const make = (key: string, label: string, text: string, face: FaceValues): Expression => ({
  key,
  label,
  text,
  face,
});

/** The grid of expressions: from unhappy on the left to happy on the right, and from agitated above to quiet below. */
const rows: readonly (readonly Expression[])[] = [
  [
    make('rage', '暴怒', '眉头紧压并向内拧紧，双眼圆睁怒视前方，嘴巴大张露出牙齿怒吼', {
      brow: -0.7,
      frown: 1,
      lid: 1.2,
      squint: 0.3,
      corners: -0.6,
      open: 0.75,
      width: 1.1,
      teeth: true,
    }),
    make('terror', '惊恐', '眉毛高抬且内端上提，双眼睁到最大，目光僵直，嘴巴向两侧拉开微张', {
      brow: 0.8,
      frown: -0.8,
      lid: 1.5,
      corners: -0.5,
      open: 0.45,
      width: 1.15,
      teeth: true,
    }),
    make('surprise', '惊讶', '眉毛高高抬起呈弧形，双眼睁大，直视前方，嘴巴张开成圆形', {
      brow: 1,
      lid: 1.45,
      open: 0.7,
      width: 0.6,
    }),
    make('delight', '惊喜', '眉毛抬起，双眼睁大发亮，嘴巴张开且嘴角明显上扬，露出上排牙齿', {
      brow: 0.8,
      lid: 1.35,
      corners: 0.8,
      open: 0.55,
      width: 1,
      teeth: true,
    }),
    make('laugh', '大笑', '眉毛放松上抬，双眼笑成弯弯的缝，嘴巴大张，嘴角高高上扬，露出牙齿', {
      brow: 0.3,
      lid: 0.12,
      squint: 1,
      corners: 1,
      open: 0.85,
      width: 1.2,
      teeth: true,
    }),
  ],
  [
    make('angry', '生气', '眉毛压低、内端下沉，眼睑绷紧，目光锐利直视，嘴唇紧闭、嘴角向下', {
      brow: -0.5,
      frown: 0.85,
      lid: 0.85,
      squint: 0.35,
      corners: -0.55,
      width: 0.95,
    }),
    make('anxious', '紧张', '眉毛内端上提并微微皱起，双眼睁大，目光偏向一侧，嘴唇抿紧微微下撇', {
      brow: 0.3,
      frown: -0.7,
      lid: 1.2,
      gaze: [0.6, 0.1],
      corners: -0.35,
      width: 0.8,
    }),
    make('curious', '好奇', '一侧眉毛挑起，双眼睁大看向斜上方，嘴巴微张', {
      brow: 0.4,
      doubt: 0.6,
      lid: 1.2,
      gaze: [0.45, -0.4],
      open: 0.12,
      width: 0.8,
      corners: 0.15,
    }),
    make('smile', '微笑', '眉毛放松，眼睑微弯，目光柔和看向前方，嘴唇闭合，嘴角轻轻上扬', {
      brow: 0.1,
      lid: 0.85,
      squint: 0.4,
      corners: 0.6,
      width: 1.05,
    }),
    make('happy', '开心', '眉毛舒展，眼睛笑成弯月，嘴角明显上扬，露出上排牙齿', {
      brow: 0.25,
      lid: 0.65,
      squint: 0.7,
      corners: 0.95,
      open: 0.35,
      width: 1.15,
      teeth: true,
    }),
  ],
  [
    make('disgust', '厌恶', '眉毛压低，双眼眯起，目光斜视，上唇一侧掀起，嘴角向下撇', {
      brow: -0.4,
      frown: 0.5,
      lid: 0.6,
      squint: 0.6,
      gaze: [-0.5, 0.1],
      corners: -0.6,
      smirk: 0.4,
      open: 0.12,
      teeth: true,
    }),
    make('doubt', '怀疑', '一侧眉毛高挑、另一侧压低，双眼微眯审视前方，嘴唇紧闭偏向一侧', {
      brow: -0.1,
      doubt: 1,
      lid: 0.75,
      squint: 0.3,
      corners: -0.2,
      smirk: 0.3,
      width: 0.85,
    }),
    make('calm', '平静', '眉毛自然放松，眼睑自然睁开，目光平视前方，嘴唇自然闭合', {}),
    make('confident', '自信', '眉毛平稳，目光坚定直视前方，下颌微抬，嘴角一侧微微上扬', {
      brow: 0.05,
      frown: 0.2,
      lid: 0.95,
      squint: 0.2,
      corners: 0.35,
      smirk: 0.25,
    }),
    make('smug', '坏笑', '一侧眉毛挑起，双眼微眯，目光斜视，一侧嘴角高高上扬', {
      doubt: 0.8,
      frown: 0.25,
      lid: 0.7,
      squint: 0.5,
      gaze: [0.5, 0],
      corners: 0.45,
      smirk: 0.8,
      width: 1.05,
    }),
  ],
  [
    make('aggrieved', '委屈', '眉毛内端上提，眼睑微垂，双眼含泪看向前方，下唇上顶，嘴角向下撇', {
      brow: 0.2,
      frown: -1,
      lid: 0.95,
      squint: 0.25,
      corners: -0.8,
      width: 0.75,
      tears: true,
    }),
    make('worried', '担忧', '眉毛内端上提并轻轻皱起，目光低垂看向一侧，嘴唇抿起微微下弯', {
      brow: 0.1,
      frown: -0.75,
      lid: 0.85,
      gaze: [-0.35, 0.4],
      corners: -0.35,
      width: 0.85,
    }),
    make('thoughtful', '沉思', '眉毛轻轻收紧，眼睑半垂，目光看向斜下方，嘴唇自然闭合', {
      brow: -0.15,
      frown: 0.25,
      lid: 0.65,
      gaze: [0.45, 0.5],
      corners: -0.08,
      width: 0.9,
    }),
    make('tender', '温柔', '眉毛舒展微弯，眼睑柔和半垂，目光温暖，嘴角含着浅浅的笑意', {
      brow: 0.2,
      frown: -0.25,
      lid: 0.7,
      squint: 0.35,
      corners: 0.45,
    }),
    make('content', '满足', '眉毛放松，双眼轻轻闭合成弯弯的弧线，嘴角舒展上扬', {
      brow: 0.2,
      lid: 0,
      squint: 0.5,
      corners: 0.65,
      width: 1.05,
    }),
  ],
  [
    make('sad', '悲伤', '眉毛内端高高上提，眼睑下垂，目光低垂，泪水滑落，嘴角明显下弯', {
      brow: 0,
      frown: -1,
      lid: 0.55,
      gaze: [0, 0.5],
      corners: -0.9,
      width: 0.85,
      tears: true,
    }),
    make('tired', '疲惫', '眉毛无力下垂，眼睑沉重半闭，目光涣散，嘴唇微张、嘴角松弛', {
      brow: -0.2,
      frown: -0.4,
      lid: 0.45,
      gaze: [0, 0.25],
      corners: -0.3,
      open: 0.1,
      width: 0.9,
    }),
    make('sleepy', '困倦', '眉毛微抬，双眼几乎闭合，嘴巴张开打着哈欠', {
      brow: 0.35,
      frown: -0.3,
      lid: 0.1,
      open: 0.65,
      width: 0.7,
    }),
    make('blank', '放空', '眉毛完全放松，眼睑半垂，目光失焦看向远处，嘴唇微微分开', {
      lid: 0.75,
      gaze: [0.1, -0.1],
      open: 0.06,
      width: 0.85,
    }),
    make('serene', '安详', '眉毛舒展，双眼自然闭合，面部完全放松，嘴角若有若无地上扬', {
      brow: 0.1,
      lid: 0,
      corners: 0.3,
      width: 0.95,
    }),
  ],
];

export const emotionGrid = 5;

/** All expressions of the atlas, with the parameters of their drawings. */
export const expressions: readonly (EmotionPreset & { face: FaceValues })[] = rows.flatMap((cells, row) =>
  cells.map((expression, col) => ({ ...expression, row, col })),
);

/** The keys of the most wanted expressions. */
export const curatedKeys: readonly string[] = [
  'smile',
  'laugh',
  'surprise',
  'angry',
  'sad',
  'smug',
  'tender',
  'serene',
];
