import { z } from 'zod';
import { isRecord } from '@/common/isRecord';
import type { SandboxContext } from '../../context';

const planQuestion = z.object({
  page_count: z.union([z.string(), z.number()]).optional(),
  source_text: z.string(),
  schema: z.record(z.string(), z.unknown()),
  output_rules: z.array(z.string()).default([]),
});

const mostPages = 120;

function questionIn(text: string) {
  if (!text.startsWith('{')) return undefined;
  try {
    const asked: unknown = JSON.parse(text);
    if (!isRecord(asked) || !isRecord(asked.schema) || !('storyboard' in asked.schema)) return undefined;
    return planQuestion.parse(asked);
  } catch {
    return undefined;
  }
}

/** The story's sentences, dealt out to the pages in their order. */
function scenesOf(story: string, count: number): string[] {
  const sentences =
    story
      .match(/[^。！？!?\n]+[。！？!?]?[”"」]?/g)
      ?.map(part => part.trim())
      .filter(Boolean) ?? [];
  const said = sentences.length > 0 ? sentences : [story.trim()];
  return Array.from({ length: count }, (_, page) => {
    const from = Math.floor((page * said.length) / count);
    const to = Math.max(Math.floor(((page + 1) * said.length) / count), from + 1);
    return said.slice(from, to).join('').slice(0, 120);
  });
}

const cast = [
  {
    name: '小满',
    role: '主角',
    hair: '黑色短发',
    upperWear: '红色雨衣',
    description: '圆脸女孩，黑色短发，红色雨衣',
  },
  {
    name: '老船长',
    role: '配角',
    hair: '花白胡须',
    upperWear: '藏蓝大衣',
    description: '高瘦老人，花白胡须，藏蓝大衣',
  },
];

/** All names of those with a card whom the story names, by "林秀英（故事里也叫妈妈，…）". */
function knownIn(story: string, rules: readonly string[]) {
  const [, known = ''] =
    /^以下角色已有设定[^：]*：(.*)$/s.exec(rules.find(rule => rule.startsWith('以下角色')) ?? '') ?? [];
  return [...known.matchAll(/(?:^|；)([^（；]+)(?:（(?:故事里也叫([^，）]+))?)?/g)].flatMap(
    ([, name = '', others = '']) => {
      const names = [name, ...others.split('、')];
      return names.some(called => called && story.includes(called)) ? [names] : [];
    },
  );
}

/** A plan that follows the story, in the form that the question asks for. */
function planOf({ page_count, source_text: story, output_rules }: z.output<typeof planQuestion>) {
  const wanted = Number(page_count);
  const count = Math.min(
    Number.isInteger(wanted) && wanted > 0 ? wanted : Math.ceil(story.length / 120) + 2,
    mostPages,
  );
  const scenes = scenesOf(story, count);
  const known = knownIn(story, output_rules);
  const characters = [
    ...known.map(([name]) => ({ name })),
    ...cast.filter(({ name }) => !known.flat().includes(name)),
  ];
  return {
    title: /^[^，。！？\n]{1,12}/.exec(scenes[0] ?? '')?.[0] ?? '练习漫画',
    outline: scenes.join('').slice(0, 200),
    characters,
    worldAnchors: [
      {
        type: 'scene',
        name: '灯塔',
        description: '白色石砌灯塔，塔顶亮着黄灯',
        variationRule: '天气可变，外形不变',
      },
      { type: 'prop', name: '旧罗盘', description: '黄铜罗盘，玻璃有裂纹', variationRule: '不可变' },
    ],
    storyboard: scenes.map((scene, index) => {
      const page = { page: index + 1, scene, composition: index % 2 ? '近景' : '远景', emotion: '平静' };
      // As models do where nobody speaks.
      if (index % 3 === 2)
        return { ...page, dialogue: '无', dialogueSpeaker: '无', dialogues: [], narration: '（无）' };
      const speaker = characters[index % characters.length]?.name;
      const line = `这是第 ${index + 1} 页。`;
      const narration = index === 0 ? '故事开始了。' : '';
      return {
        ...page,
        focus: speaker,
        dialogue: line,
        dialogueSpeaker: speaker,
        dialogues: [...(narration ? [{ speaker: '旁白', line: narration }] : []), { speaker, line }],
        narration,
      };
    }),
    pagePrompts: scenes.map((scene, index) => ({ page: index + 1, prompt: `竖版漫画，${scene}` })),
    tags: ['练习'],
    storyType: '冒险',
    emotion: '温暖',
  };
}

/** The story behind what it has to be like. */
const rewritten = (question: string) =>
  `那天夜里，谁也没想到会发生这样的事。${question.split('继续生成漫画。\n\n').at(-1)}可是，事情还没有结束……`;

/** Text models turn a story into a comic's plan, or into one that suits a comic. */
export function addComicTexts({ texts }: SandboxContext): void {
  texts.on(({ system, text }) => {
    if (system.includes('静态漫画故事创作助手')) return rewritten(text);
    const asked = questionIn(text);
    // With a comma forgotten, as happens in long answers.
    return asked && JSON.stringify(planOf(asked), null, 1).replace('",\n', '"\n');
  });
}
