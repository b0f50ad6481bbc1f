import { groupBy } from '@/common/groupBy';
import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { createSettingsList } from '@/storage/settingsList';

/** A prompt template for the composer. */
export interface PromptTemplate {
  id: string;
  title: string;
  prompt: string;
  category: string;
  isCustom?: boolean;
}

const ownCategory = '自定义';

const builtInTemplates: readonly PromptTemplate[] = [
  {
    id: 'shot-list',
    title: '把故事拆成分镜',
    category: '创作辅助',
    prompt:
      '请把下面的故事拆成分镜表。每个镜头写明：镜号、景别、机位与运镜、画面内容、台词或声音、时长（秒）。\n\n故事：',
  },
  {
    id: 'picture-prompt',
    title: '写一条画面提示词',
    category: '创作辅助',
    prompt:
      '请为下面的画面写一条可以直接用于生图的提示词，依次写清主体、动作、场景、构图与镜头、光线、色调和质感，不要解释。\n\n画面：',
  },
  {
    id: 'motion-prompt',
    title: '让这张图动起来',
    category: '创作辅助',
    prompt:
      '请看这张图片，写一条图生视频提示词：主体怎样动、镜头怎样运动、环境里什么在动，总长 5 秒，动作要能在这段时间里完成。',
  },
  {
    id: 'continuity',
    title: '检查镜头是否连贯',
    category: '创作辅助',
    prompt:
      '请按顺序比较这些画面，指出人物、服装、道具、光线方向和视线上不连贯的地方，并为每一处写出修改办法。',
  },
  {
    id: 'voice-over',
    title: '写一段旁白',
    category: '文案写作',
    prompt: '请为下面的短片写一段旁白，30 秒内能读完，口语、有画面感，不用套话。\n\n短片内容：',
  },
  {
    id: 'dialogue',
    title: '把台词改得像人话',
    category: '文案写作',
    prompt: '请改写下面的台词，让每个人物有自己的说话方式，把说明性的话换成动作或潜台词。\n\n台词：',
  },
  {
    id: 'release',
    title: '标题和发布简介',
    category: '文案写作',
    prompt: '请为下面的作品写 5 个标题和一段 100 字以内的发布简介，并给出 5 个话题标签。\n\n作品：',
  },
  {
    id: 'term',
    title: '讲清一个影视术语',
    category: '学习辅导',
    prompt: '请用一个具体的镜头例子讲清下面这个术语：它是什么、什么时候用、容易用错在哪里。\n\n术语：',
  },
  {
    id: 'read-picture',
    title: '讲解这张画面',
    category: '学习辅导',
    prompt: '请讲解这张画面的构图、光线、色彩和镜头选择，并说明我怎样拍出或生成同样的效果。',
  },
];

const isTemplate = (value: unknown): value is PromptTemplate =>
  isRecord(value) &&
  [value.id, value.title, value.prompt, value.category].every(field => typeof field === 'string');

const stored = createSettingsList(settingsKeys.chatTemplates, isTemplate);

/** Reads the user's own templates. */
export const loadCustomTemplates = (): PromptTemplate[] =>
  stored.read().map(template => ({ ...template, isCustom: true }));

export const saveCustomTemplates = (templates: PromptTemplate[]): boolean => stored.write(templates);

export const newTemplate = (title: string, prompt: string): PromptTemplate => ({
  id: `custom-${Date.now()}`,
  title: title.trim(),
  prompt,
  category: ownCategory,
  isCustom: true,
});

const rankedCategories = [ownCategory, '创作辅助', '文案写作', '学习辅导'];

/** A category's place among the others; unknown ones share the last. */
export function templateCategoryRank(category: string): number {
  const rank = rankedCategories.indexOf(category);
  return rank < 0 ? rankedCategories.length : rank;
}

/** All templates by category, the user's own first. */
export const groupTemplates = (own: readonly PromptTemplate[]): [category: string, PromptTemplate[]][] =>
  [...groupBy([...builtInTemplates, ...own], ({ category }) => category)].sort(
    ([one], [other]) => templateCategoryRank(one) - templateCategoryRank(other),
  );
