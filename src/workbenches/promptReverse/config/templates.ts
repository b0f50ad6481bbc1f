/*
 * Lays delivered prompt texts and model names over the built-in ones, so that callers get a
 * complete object whatever arrives. The parsers all rely on textsOf, which walks the built-in
 * keys: a missing or unusable text falls back by itself, and an unknown delivered key is dropped.
 * Filling a template is a separate, later step that leaves a placeholder without a value as it
 * stands.
 */
import { isRecord } from '@/common/isRecord';
import { isUsableText } from '@/common/texts';
import { type PromptReversePrompts, promptReversePrompts } from '@/platform/features/promptReverse/prompts';
import { type PromptReverseModels, promptReverseModels } from '@/platform/features/promptReverse/tuning';
import {
  type PromptReverseVideoPrompts,
  promptReverseVideoPrompts,
} from '@/platform/features/promptReverse/videoPrompts';

/** The delivered texts. Missing ones are replaced by the built-in ones. */
function textsOf<Texts extends Record<string, string>>(value: unknown, builtIn: Texts): Texts {
  const given = isRecord(value) ? value : {};
  const texts = Object.entries(builtIn).map(([key, text]) => [
    key,
    isUsableText(given[key]) ? given[key] : text,
  ]);
  return Object.fromEntries(texts) as Texts;
}

export function parsePromptReversePrompts(value: unknown): PromptReversePrompts {
  const given = isRecord(value) ? value : {};
  // These two are nested, and textsOf compares flat texts only, so they are taken out and handled
  // apart.
  const { imageUser, hardRequirements, ...texts } = promptReversePrompts;
  const requirements = given.hardRequirements;
  // The list counts as a whole: being empty or having one unusable entry brings back the built-in
  // list, as a copy that callers can change without touching the shared one.
  const areUsable =
    Array.isArray(requirements) && requirements.length > 0 && requirements.every(isUsableText);
  return {
    ...textsOf(given, texts),
    imageUser: textsOf(given.imageUser, imageUser),
    hardRequirements: areUsable ? requirements : [...hardRequirements],
  };
}

export const parseVideoPrompts = (value: unknown): PromptReverseVideoPrompts =>
  textsOf(value, promptReverseVideoPrompts);

export const parseModels = (value: unknown): PromptReverseModels => textsOf(value, promptReverseModels);

/** Fills the placeholders of a template: "{start}～{end} 毫秒". */
export const fillTemplate = (template: string, values: Record<string, unknown>): string =>
  template.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
