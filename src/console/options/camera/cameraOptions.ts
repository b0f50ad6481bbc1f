/*
 * Holds the rows of cameras, lenses, focal lengths and lens types, and derives two views from
 * them. cameraFields gives the panel its labels and options, and cameraPromptTables gives the
 * prompt its words by id. Both come from the same rows, so an option added to a list is offered
 * and has its phrase without a second edit.
 */
import type { CameraSettings, PromptOption, PromptTables } from '@/generation/prompt/records';

interface CameraOption extends PromptOption {
  /** The words that the option adds to a prompt. */
  phrase: string;
}

/**
 * The four columns are all strings, so the compiler can't notice a swapped description and phrase.
 * The description is for the panel's summary, the phrase for the prompt.
 */
const listOf = (...rows: [id: string, name: string, description: string, phrase: string][]): CameraOption[] =>
  rows.map(([id, name, description, phrase]) => ({ id, name, description, phrase }));

/**
 * The ids are what a CameraSettings value holds. After renaming one, a choice made under the old
 * id matches no row: the panel shows the bare id and has no description for it.
 */
const cameras = listOf(
  ['cinema', '数字电影机', '宽容度高，肤色自然，高光过渡柔和', '数字电影机拍摄，高动态范围，高光过渡柔和'],
  ['film-35', '35mm 胶片机', '细腻颗粒与暖调光晕，经典电影感', '35mm胶片摄影机拍摄，细腻颗粒，暖调光晕'],
  ['film-16', '16mm 胶片机', '颗粒明显，纪录片与独立电影的质感', '16mm胶片摄影机拍摄，明显颗粒，纪实质感'],
  ['film-70', '70mm 大画幅', '极高的解析力，适合宏大场面', '70mm大画幅胶片拍摄，极高解析力，画面恢宏'],
  ['medium-format', '中画幅相机', '层次丰富，适合人像与商业静物', '中画幅相机拍摄，细节丰富，影调细腻'],
  ['full-frame', '全画幅相机', '干净锐利的现代摄影', '全画幅相机拍摄，画面干净锐利'],
  ['phone', '手机', '随手拍的真实感，景深较深', '手机拍摄，自然随拍感，深景深'],
  ['camcorder', '家用录像机', '扫描线与偏色，怀旧影像', '家用录像机拍摄，轻微扫描线与偏色，怀旧影像'],
);

const lenses = listOf(
  ['cine-prime', '电影定焦', '锐利而中性，焦外干净', '电影定焦镜头，成像锐利，焦外干净'],
  ['fast-prime', '大光圈定焦', '景深极浅，主体从背景中分离', '大光圈定焦镜头，浅景深，背景柔和虚化'],
  ['vintage', '复古镜头', '反差低，带旋涡状焦外与眩光', '复古镜头，低反差，旋涡状焦外，柔和眩光'],
  ['soft', '柔光镜头', '高光晕开，肤质柔和', '柔光镜头，高光晕染，肤质柔和'],
  ['zoom', '变焦镜头', '成像均匀，新闻与纪实的观感', '变焦镜头，成像均匀，纪实观感'],
);

const focalLengths = listOf(
  ['14mm', '14mm', '超广角，透视夸张，空间感强', '14mm超广角，夸张透视'],
  ['24mm', '24mm', '广角，交代人物与环境', '24mm广角，开阔的环境'],
  ['35mm', '35mm', '人文视角，叙事感强', '35mm焦距，人文视角'],
  ['50mm', '50mm', '接近人眼，透视自然', '50mm标准焦距，自然透视'],
  ['85mm', '85mm', '人像焦段，五官比例匀称', '85mm人像焦距，轻微空间压缩'],
  ['135mm', '135mm', '中长焦，背景简洁', '135mm中长焦，背景压缩'],
  ['200mm', '200mm', '长焦，远近景物叠在一起', '200mm长焦，强烈空间压缩'],
);

const lensTypes = listOf(
  ['spherical', '球面', '线条平直，光斑浑圆', '球面镜头，无畸变，圆形光斑'],
  ['anamorphic', '变形宽银幕', '椭圆光斑与水平拉丝光晕', '变形宽银幕镜头，椭圆光斑，水平拉丝光晕'],
  ['macro', '微距', '贴近拍摄，呈现细小的纹理', '微距镜头，极近距离，纹理清晰'],
  ['fisheye', '鱼眼', '桶形畸变，视野极宽', '鱼眼镜头，强烈桶形畸变'],
  ['tilt-shift', '移轴', '只有一条清晰带，景物像微缩模型', '移轴镜头，微缩模型效果'],
);

/** The camera's fields, in the order in which they are shown and enter a prompt. */
export const cameraFields: { field: keyof CameraSettings; label: string; options: CameraOption[] }[] = [
  { field: 'camera', label: '相机', options: cameras },
  { field: 'lens', label: '镜头', options: lenses },
  { field: 'focalLength', label: '焦距', options: focalLengths },
  { field: 'lensType', label: '镜头类型', options: lensTypes },
];

/**
 * Turns rows into a lookup from id to phrase, for example 'fisheye' to '鱼眼镜头，强烈桶形畸变'. Ids must be
 * unique within a list: of two equal ones the last phrase would win here, while the panel's find
 * takes the first description.
 */
const phrasesOf = (options: CameraOption[]) =>
  Object.fromEntries(options.map(({ id, phrase }) => [id, phrase]));

/**
 * The satisfies check compares the table names with PromptTables and still keeps the exact type of
 * this object for its users.
 */
export const cameraPromptTables = {
  CAMERA_PROMPTS: phrasesOf(cameras),
  LENS_PROMPTS: phrasesOf(lenses),
  FOCAL_LENGTH_PROMPTS: phrasesOf(focalLengths),
  LENS_TYPE_PROMPTS: phrasesOf(lensTypes),
} satisfies PromptTables;
