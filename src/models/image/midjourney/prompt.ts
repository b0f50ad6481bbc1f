import type { ModelRequest } from '../../contract/generationParams';
import { ratioOf } from '../../contract/requestFields';
import { clampMjParam } from './params';

/** Whether the user has written the flag into the prompt already. */
const hasFlag = (prompt: string, names: string) => new RegExp(`(^|\\s)--(${names})\\s`).test(prompt);
const hasVersion = (prompt: string) => /(^|\s)--(v|version|niji)(\s|$)/.test(prompt);

/** The prompt with the settings as the flags in which the model takes them. The user's own flags win. */
export function buildMjImaginePrompt({
  prompt: given,
  aspectRatio,
  chaos: givenChaos,
  stylize: givenStylize,
}: Pick<ModelRequest, 'prompt' | 'aspectRatio' | 'chaos' | 'stylize'>): string {
  const prompt = given.trim();
  const ratio = ratioOf(aspectRatio);
  const chaos = clampMjParam('chaos', givenChaos);
  const stylize = clampMjParam('stylize', givenStylize);
  const parts = [
    prompt,
    ratio && !hasFlag(prompt, 'ar|aspect') && `--ar ${ratio}`,
    chaos > 0 && !hasFlag(prompt, 'c|chaos') && `--c ${chaos}`,
    stylize > 0 && !hasFlag(prompt, 's|stylize') && `--s ${stylize}`,
    !hasVersion(prompt) && '--v 8.2',
  ];
  return parts.filter(Boolean).join(' ');
}
