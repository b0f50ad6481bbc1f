import { maxMotionLength } from '../../drivers';
import { maxDescriptionLength } from '../portraits/options';

/** The kinds of text that a model can polish. */
export type PolishKind = 'portrait' | 'motion';

const longest: Record<PolishKind, number> = { portrait: maxDescriptionLength, motion: maxMotionLength };

const pairs = ['""', "''", '“”', '‘’', '「」', '『』', '《》', '()', '（）', '[]', '【】'] as const;

/** Takes off the quotes and brackets around a whole text, and none that only meet at its ends: “甲”和“乙”. */
function unwrap(text: string): string {
  const pair = pairs.find(([open = '', close = '']) => text.startsWith(open) && text.endsWith(close));
  if (!pair || text.length < 2) return text;
  const inside = text.slice(1, -1);
  return [...pair].some(mark => inside.includes(mark)) ? text : unwrap(inside.trim());
}

/** The text alone: models like to put it into quotes or a block of code. */
export function cleanModelAnswer(kind: PolishKind, answer: string): string {
  const [, fenced] = /```\w*\s*\n([\s\S]*?)```/.exec(answer) ?? [];
  const bare = unwrap((fenced ?? answer.trim().replace(/^```\w*\s*/, '')).trim());
  const text = kind === 'motion' ? bare.replace(/\s+/g, ' ') : bare;
  return text.slice(0, longest[kind]).trim();
}
