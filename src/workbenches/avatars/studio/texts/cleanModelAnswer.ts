import { maxMotionLength } from '../../drivers';
import { maxDescriptionLength } from '../portraits/options';

/** The kinds of text that a model can polish. */
export type PolishKind = 'portrait' | 'motion';

const longest: Record<PolishKind, number> = { portrait: maxDescriptionLength, motion: maxMotionLength };

/** The text alone, no longer than its field. */
export function cleanModelAnswer(kind: PolishKind, answer: string): string {
  const text = kind === 'motion' ? answer.replace(/\s+/g, ' ') : answer;
  return text.slice(0, longest[kind]).trim();
}
