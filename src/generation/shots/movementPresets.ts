/*
 * Holds a fixed library of ready-made camera movements in three categories, and finds one of them
 * by its id. The library is written as short rows, which a helper turns into flat objects: the
 * choices lie beside the id and the texts, under the same field names that a selection uses. That
 * lets a preset be spread straight into a selection. The choices name ids of the option table, and
 * both must be changed together.
 */
import type { MovementChoices } from './movementOptions';

/**
 * The const assertion keeps the ids as literal types, so a preset can only be filed under "basic",
 * "advanced" or "pro"; without it any text would pass.
 */
export const movementCategories = [
  { id: 'basic', name: '基础预设', description: '单一核心动作或视角，优先稳定生成。' },
  { id: 'advanced', name: '进阶预设', description: '两种能力组合，兼顾变化和稳定。' },
  { id: 'pro', name: '高阶预设', description: '控制在四个字段以内的稳妥组合。' },
] as const;

export type MovementCategory = (typeof movementCategories)[number];

/**
 * A group that a preset leaves out is no choice, not "leave as it is": taking the preset empties
 * that group in the selection. No preset in the library sets optics, so taking one also clears the
 * optics chosen before.
 */
export interface MovementPreset extends Partial<MovementChoices> {
  /**
   * Must be unique across all categories, because the lookup doesn't ask for the category and
   * returns the first match. Shots keep this id as their movementPresetId, so renaming one leaves
   * stored shots with an id that is no longer found.
   */
  id: string;
  categoryId: MovementCategory['id'];
  name: string;
  summary: string;
  /** Stands for every shot whose choices equal the preset's. */
  prompt: string;
}

/**
 * The first four entries are all texts, so the compiler can't tell when two of them are swapped;
 * only their order gives them their meaning.
 */
type PresetRow = [
  id: string,
  name: string,
  summary: string,
  prompt: string,
  choices: Partial<MovementChoices>,
];

function presetsOf(categoryId: MovementCategory['id'], rows: PresetRow[]): MovementPreset[] {
  // The row slow_push of "basic" becomes an object with id "slow_push", categoryId "basic", its
  // three texts, and primary "push_in", rig "dolly" and speed "slow" at the same level. The
  // choices are spread last, but their type has no key in common with the fields before them, so
  // they replace none of these.
  return rows.map(([id, name, summary, prompt, choices]) => ({
    id,
    categoryId,
    name,
    summary,
    prompt,
    ...choices,
  }));
}

// biome-ignore format: a table reads best with one preset a line.
export const movementPresetLibrary: readonly MovementPreset[] = [
  ...presetsOf('basic', [
    ['static_observe', '静止观察', '固定镜头，稳定观察主体', '固定观察（static shot）', { primary: 'lock_off' }],
    ['slow_push', '缓慢推进', '缓慢靠近主体', '缓慢推进（slow push in）', { primary: 'push_in', rig: 'dolly', speed: 'slow' }],
    ['slow_pull', '缓慢拉远', '稳定后撤，打开空间', '缓慢拉远（slow pull out）', { primary: 'pull_out', rig: 'dolly', speed: 'slow' }],
    ['steady_left', '平稳左移', '缓慢横向左移', '平稳左移（slow truck left）', { primary: 'truck_left', rig: 'dolly', speed: 'slow' }],
    ['steady_right', '平稳右移', '缓慢横向右移', '平稳右移（slow truck right）', { primary: 'truck_right', rig: 'dolly', speed: 'slow' }],
    ['slow_rise', '缓慢升起', '机位轻缓抬升', '缓慢升起（slow pedestal up）', { primary: 'pedestal_up', rig: 'crane', speed: 'slow' }],
    ['slow_drop', '缓慢下降', '机位平稳下落', '缓慢下降（slow pedestal down）', { primary: 'pedestal_down', rig: 'crane', speed: 'slow' }],
    ['orbit_observe', '环绕观察', '围绕主体轻缓运动', '环绕观察（slow orbit shot）', { primary: 'orbit', rig: 'stabilizer', speed: 'slow' }],
    ['steady_follow', '稳定跟拍', '稳定跟住主体移动', '稳定跟拍（follow shot, gimbal）', { primary: 'follow', rig: 'stabilizer', speed: 'medium' }],
    ['ots_observe', '过肩观察', '标准过肩视角', '过肩观察（over-the-shoulder shot）', { perspective: 'ots' }],
    ['topdown_static', '顶拍静观', '顶拍俯视，稳定观察', '顶拍静观（top-down overhead shot）', { primary: 'lock_off', perspective: 'top_down' }],
    ['third_person_observe', '第三人称旁观', '旁观式观察主体', '第三人称旁观（third-person observer shot）', { perspective: 'third_person_observer' }],
  ]),
  ...presetsOf('advanced', [
    ['push_follow', '推进跟拍', '一边逼近一边跟住主体', '推进跟拍（push in, follow shot）', { primary: 'push_in', secondary: 'follow', rig: 'stabilizer', speed: 'slow' }],
    ['left_follow', '左移跟拍', '左移同时跟住主体', '左移跟拍（truck left, follow shot）', { primary: 'truck_left', secondary: 'follow', rig: 'stabilizer', speed: 'medium' }],
    ['right_follow', '右移跟拍', '右移同时跟住主体', '右移跟拍（truck right, follow shot）', { primary: 'truck_right', secondary: 'follow', rig: 'stabilizer', speed: 'medium' }],
    ['push_rise', '推进升起', '逼近同时轻微抬升', '推进升起（push in, pedestal up）', { primary: 'push_in', secondary: 'pedestal_up', rig: 'crane', speed: 'slow' }],
    ['pull_rise', '拉远升起', '后撤同时拉开空间', '拉远升起（pull out, pedestal up）', { primary: 'pull_out', secondary: 'pedestal_up', rig: 'crane', speed: 'slow' }],
    ['orbit_push', '环绕推进', '围绕主体同时靠近', '环绕推进（orbit shot, push in）', { primary: 'orbit', secondary: 'push_in', rig: 'stabilizer', speed: 'slow' }],
    ['topdown_drop', '顶拍下降', '上帝视角向下逼近', '顶拍下降（top-down shot, pedestal down）', { primary: 'pedestal_down', perspective: 'top_down', rig: 'crane', speed: 'slow' }],
    ['ots_push', '过肩推进', 'OTS 视角缓慢逼近', '过肩推进（over-the-shoulder shot, push in）', { primary: 'push_in', perspective: 'ots', rig: 'stabilizer', speed: 'slow' }],
    ['car_follow', '车载跟拍', '车载视角稳定跟拍', '车载跟拍（car rig, follow shot）', { primary: 'follow', rig: 'car_mount', speed: 'medium' }],
    ['fpv_push', '穿越推进', '穿越机直冲逼近', '穿越推进（FPV drone, push in）', { primary: 'push_in', rig: 'fpv', speed: 'fast' }],
    ['handheld_push', '手持逼近', '手持镜头贴近主体', '手持逼近（handheld, push in）', { primary: 'push_in', rig: 'handheld', speed: 'brisk' }],
  ]),
  ...presetsOf('pro', [
    ['character_intro', '角色出场', '中景推进，稳定锁住人物', '角色出场（medium shot, slow push in, subject lock focus）', { primary: 'push_in', framing: 'medium', focus: 'subject_lock', rig: 'stabilizer', speed: 'slow' }],
    ['pressure_push', '压迫逼近', '近景逼近，制造压迫感', '压迫逼近（medium close-up, push in, tense mood）', { primary: 'push_in', framing: 'close_up', speed: 'slow', mood: 'tense' }],
    ['establish_aerial', '空间建立', '航拍拉远，建立空间关系', '空间建立（extreme wide shot, pull out, aerial shot）', { primary: 'pull_out', framing: 'extreme_wide', rig: 'aerial', speed: 'slow' }],
    ['emotion_orbit', '情绪环绕', '近景环绕，强化情绪', '情绪环绕（medium close-up, orbit shot, shallow focus）', { primary: 'orbit', framing: 'close_up', focus: 'shallow_focus', rig: 'stabilizer', speed: 'slow' }],
    ['dialogue_ots', '过肩对话', '标准电影对话镜头', '过肩对话（over-the-shoulder shot, medium shot, static shot）', { primary: 'lock_off', perspective: 'ots', framing: 'medium' }],
    ['pov_entry', '主观进入', '主观视角向前进入场景', '主观进入（POV shot, push in）', { primary: 'push_in', perspective: 'pov', rig: 'stabilizer', speed: 'slow' }],
    ['god_view_drop', '神之俯视', '顶拍下降并稳定对焦', '神之俯视（top-down overhead shot, pedestal down, fixed focus）', { primary: 'pedestal_down', perspective: 'top_down', focus: 'fixed_focus', rig: 'crane', speed: 'slow' }],
    ['tilted_handheld', '危险倾斜', '荷兰角搭配手持，制造不安', '危险倾斜（Dutch angle, handheld）', { perspective: 'dutch_angle', rig: 'handheld', speed: 'brisk', mood: 'suspenseful' }],
  ]),
];

/**
 * Gives undefined for a missing, empty or unknown id. Normalizing a selection uses that to drop a
 * stale preset id, and toggling uses it to leave the selection as it was.
 */
export function findMovementPreset(id: string | undefined): MovementPreset | undefined {
  return movementPresetLibrary.find(preset => preset.id === id);
}
