/** The groups of which a movement holds one option at most, in the order in which texts name them. */
export const singleChoiceGroups = [
  'perspective',
  'framing',
  'primary',
  'secondary',
  'rig',
  'focus',
  'speed',
  'mood',
] as const;

/**
 * Derived from the array, so a group added there becomes a required key of the choices and of the
 * option table, and the compiler points out where its entries are missing.
 */
export type SingleChoiceGroup = (typeof singleChoiceGroups)[number];

/**
 * Optics stands apart because a movement may hold several of them at once: its choices are an
 * array, while every other group holds a single id.
 */
export type MovementGroup = SingleChoiceGroup | 'optics';

/** Option ids by group; the empty text is no choice. */
export type MovementChoices = Record<SingleChoiceGroup, string> & { optics: string[] };

export interface MovementOption {
  /**
   * Unique only within its group: "medium" is both a framing and a speed, and the motions occur
   * under primary and secondary alike. An id therefore means something only together with its
   * group.
   */
  id: string;
  label: string;
  /** Stands for the option in a prompt. */
  phrase: string;
}

/** Video models know the English camera terms best, so a phrase names both. */
function options(...rows: [id: string, label: string, term: string, phrase?: string][]): MovementOption[] {
  // Without a fourth entry the label itself becomes the phrase: push_in gives "推进（push in）". A row
  // brings its own phrase where the label would read badly before the bracket: pov has "主观视角（POV）"
  // as its label, but gives "主观视角（POV shot）" instead of two brackets in a row.
  return rows.map(([id, label, term, phrase = label]) => ({ id, label, phrase: `${phrase}（${term}）` }));
}

/**
 * Primary and secondary share these very objects, so a change to a row here shows in both groups.
 */
const motions = options(
  ['push_in', '推进', 'push in'],
  ['pull_out', '拉远', 'pull out'],
  ['truck_left', '左移', 'truck left'],
  ['truck_right', '右移', 'truck right'],
  ['pedestal_up', '升起', 'pedestal up'],
  ['pedestal_down', '下降', 'pedestal down'],
  ['pan_left', '左摇', 'pan left'],
  ['pan_right', '右摇', 'pan right'],
  ['orbit', '环绕', 'orbit shot'],
  ['follow', '跟随', 'follow shot'],
  ['drift', '漂移', 'drifting camera'],
);

/**
 * Presets and shots refer to these ids as plain strings, so the compiler won't notice when one is
 * renamed or removed. Normalizing a selection then turns the lost id into no choice, without an
 * error. The static shot is offered as a primary motion only, so "lock_off" under secondary is
 * unknown.
 */
export const movementOptions: Record<MovementGroup, readonly MovementOption[]> = {
  primary: [...options(['lock_off', '固定观察', 'static shot']), ...motions],
  secondary: motions,
  rig: options(
    ['dolly', '轨道运镜', 'dolly'],
    ['stabilizer', '稳定器', 'gimbal'],
    ['handheld', '手持', 'handheld'],
    ['crane', '摇臂 / 升降', 'crane shot', '摇臂升降'],
    ['aerial', '航拍', 'aerial shot'],
    ['fpv', '穿越机运镜', 'FPV drone'],
    ['car_mount', '车载运镜', 'car rig'],
  ),
  perspective: options(
    ['eye_level', '平视', 'eye level'],
    ['high_angle', '高机位', 'high angle'],
    ['low_angle', '低机位', 'low angle'],
    ['third_person_observer', '第三人称旁观视角', 'third-person observer shot'],
    ['pov', '主观视角（POV）', 'POV shot', '主观视角'],
    ['ots', '过肩镜头（OTS）', 'over-the-shoulder shot', '过肩镜头'],
    ['top_down', '顶拍镜头（上帝视角）', 'top-down overhead shot', '顶拍镜头'],
    ['dutch_angle', '倾斜镜头（Dutch angle）', 'Dutch angle', '倾斜镜头'],
  ),
  framing: options(
    ['extreme_wide', '大全景', 'extreme wide shot'],
    ['wide', '全景', 'wide shot'],
    ['medium', '中景', 'medium shot'],
    ['close_up', '近景', 'medium close-up'],
    ['close_detail', '特写', 'close-up'],
    ['extreme_close_up', '极特写', 'extreme close-up'],
    ['two_shot', '双人镜头', 'two shot'],
    ['group_composition', '群像构图', 'group shot'],
    ['centered', '居中构图', 'centered composition'],
    ['rule_of_thirds', '三分法构图', 'rule of thirds'],
    ['symmetrical', '对称构图', 'symmetrical composition'],
    ['foreground_occlusion', '前景遮挡构图', 'foreground occlusion'],
  ),
  focus: options(
    ['fixed_focus', '固定焦点', 'fixed focus'],
    ['subject_lock', '主体锁焦', 'subject lock focus'],
    ['rack_focus', '焦点转移', 'rack focus'],
    ['foreground_to_subject', '前景转主体', 'rack focus from foreground to subject'],
    ['subject_to_background', '主体转背景', 'rack focus from subject to background'],
    ['focus_tracking', '跟焦', 'follow focus'],
    ['deep_focus', '深焦', 'deep focus'],
    ['shallow_focus', '浅焦', 'shallow focus'],
  ),
  speed: options(
    ['very_slow', '极慢', 'very slow pace', '极慢节奏'],
    ['slow', '缓慢', 'slow pace', '缓慢节奏'],
    ['medium', '中速', 'medium pace', '中速节奏'],
    ['brisk', '偏快', 'brisk pace', '偏快节奏'],
    ['fast', '快速', 'fast pace', '快速节奏'],
    ['explosive', '爆发式', 'explosive pace', '爆发式节奏'],
  ),
  mood: options(
    ['neutral', '中性', 'neutral mood', '中性氛围'],
    ['calm', '冷静', 'calm mood', '冷静氛围'],
    ['tense', '压迫', 'tense mood', '压迫氛围'],
    ['mysterious', '神秘', 'mysterious mood', '神秘氛围'],
    ['documentary', '纪实', 'documentary feel', '纪实氛围'],
    ['lyrical', '抒情', 'lyrical mood', '抒情氛围'],
    ['epic', '史诗', 'epic mood', '史诗氛围'],
    ['dreamy', '梦幻', 'dreamy mood', '梦幻氛围'],
    ['suspenseful', '悬疑', 'suspenseful mood', '悬疑氛围'],
  ),
  optics: options(
    ['large_aperture_bokeh', '大光圈虚化', 'large aperture bokeh'],
    ['telephoto_compression', '长焦空间压缩', 'telephoto compression'],
    ['tilt_shift', '移轴微缩', 'tilt-shift miniature'],
    ['slow_shutter_streak', '慢门拉丝', 'slow shutter streaks'],
    ['long_exposure', '长曝光', 'long exposure'],
    ['starburst', '星光效果', 'starburst'],
    ['gradient_light_shadow', '渐变光影', 'gradient light and shadow'],
    ['nd_filter', 'ND 镜减光', 'ND filter'],
    ['low_distortion_perspective', '低畸变透视', 'low-distortion perspective'],
    ['wide_angle_distortion', '高畸变广角', 'wide-angle distortion'],
    ['lens_flare', '镜头光晕（lens flare）', 'lens flare', '镜头光晕'],
    ['backlit_glare', '逆光眩光', 'backlit glare'],
  ),
};

/**
 * Undefined, the empty text and unknown ids all give undefined, since no option has an empty id.
 * Callers rely on this to check ids as well as to look them up.
 */
export function findMovementOption(group: MovementGroup, id: string | undefined): MovementOption | undefined {
  // Searches the one group only: "medium" finds 中景 under framing and 中速 under speed, and nothing
  // under rig.
  return movementOptions[group].find(option => option.id === id);
}
