import type { ComicPlanKey } from '../../planKeys';

export interface PlanPreset {
  name: string;
  /** Explains the preset to the user. */
  hint: string;
  /** Explains the preset to the text model. */
  instruction: string;
}

export const planPresets: Record<ComicPlanKey, PlanPreset> = {
  single_dialogue: {
    name: '对白漫画',
    hint: '人物对话推进剧情，气泡短而有力',
    instruction:
      '以人物对白推进剧情。每页安排一到三句短对白，单句不超过 20 字，口语化，能看出是谁在说；只有时间、地点跳转时才用一句旁白。每页结尾留一个让人想翻页的动作、疑问或反转。',
  },
  narration: {
    name: '旁白解说',
    hint: '像短视频解说，一页一段旁白',
    instruction:
      '以旁白讲述剧情，像短视频解说。每页写一段 20 到 45 字的旁白，交代发生了什么和人物怎么想；对白只留最有分量的一句，没有就留空。旁白前后连读要通顺，不复述画面里已经看得见的东西。',
  },
  silent: {
    name: '无字分镜',
    hint: '不写字，只靠画面和表情',
    instruction:
      '只靠画面讲故事。dialogue、dialogues 与 narration 一律留空，把信息写进 scene、focus 与 composition：动作的起止、视线方向、表情变化、关键道具的特写。相邻两页的动作要接得上。',
  },
};
