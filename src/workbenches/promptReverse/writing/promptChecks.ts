import { isRecord } from '@/common/isRecord';
import { PromptReverseError } from '../asking/reverseError';
import { isEmptyValue, numberOr, textOf } from '../model/values';
import type { Analysis, Fields, PromptStoryboard, PromptVariant } from '../records';
import { citedNames } from './citations';

const invalid = (message: string) => new PromptReverseError('AI_RESPONSE_INVALID', message);

/** Refuses a prompt that cites a picture which the run doesn't have. */
function checkCitations(text: string, allowed: readonly string[], subject: string): void {
  const unbound = citedNames(text)
    .filter(name => !allowed.includes(name))
    .sort((one, other) => one.localeCompare(other, 'zh-CN'));
  if (unbound.length === 0) return;
  throw new PromptReverseError(
    'REFERENCE_NOT_BOUND',
    `${subject}引用了未绑定的参考图：${unbound.join('、')}`,
  );
}

const isPromptStoryboard = (value: unknown): value is PromptStoryboard =>
  isRecord(value) &&
  !isEmptyValue(value.number) &&
  !isEmptyValue(value.estimated_seconds) &&
  typeof value.prompt === 'string';

/** Reads both versions of the prompts from a model's answer. Refuses versions that don't match each other. */
export function readBothVersions(
  { pure_version: pure, referenced_version: referenced }: Fields,
  allowed: readonly string[],
): Record<PromptVariant, PromptStoryboard[]> {
  if (!Array.isArray(pure) || !Array.isArray(referenced)) throw invalid('Seedance 提示词缺少两种规定版本。');
  if (pure.length !== referenced.length) throw invalid('Seedance 两种提示词的分镜数量不一致。');
  const pairs = pure.map((plain: unknown, index) => {
    const citing: unknown = referenced[index];
    if (!isPromptStoryboard(plain) || !isPromptStoryboard(citing)) throw invalid('Seedance 分镜结构无效。');
    if (plain.number !== citing.number || plain.estimated_seconds !== citing.estimated_seconds) {
      throw invalid('Seedance 两种提示词的分镜编号或秒数不一致。');
    }
    const [plainText, citingText] = [textOf(plain.prompt), textOf(citing.prompt)];
    if (plainText === '' || citingText === '') throw invalid('Seedance 分镜提示词不能为空。');
    if (citedNames(plainText).length > 0) throw invalid('Seedance 纯反推版不能包含参考图引用。');
    checkCitations(citingText, allowed, 'Seedance 提示词');
    return { plain, citing };
  });
  return { pure: pairs.map(({ plain }) => plain), referenced: pairs.map(({ citing }) => citing) };
}

const inHundredths = (seconds: unknown) => Math.round(numberOr(seconds, 0) * 100);

/** Refuses prompts whose shots differ from those of the analysis. */
export function checkAgainstAnalysis(prompts: readonly PromptStoryboard[], analysis: Analysis): void {
  const { storyboards } = analysis;
  if (!Array.isArray(storyboards) || storyboards.length !== prompts.length) {
    throw invalid('提示词分镜数量必须与素材分析分镜一致。');
  }
  for (const [index, prompt] of prompts.entries()) {
    const shot: unknown = storyboards[index];
    if (!isRecord(shot)) continue;
    if (Math.trunc(numberOr(prompt.number, 0)) !== Math.trunc(numberOr(shot.number, 0))) {
      throw invalid('提示词分镜编号与素材分析不一致。');
    }
    // Compared in whole hundredths: as fractions, 4.1 and 3.99 would differ by more than 0.11.
    if (Math.abs(inHundredths(prompt.estimated_seconds) - inHundredths(shot.estimated_seconds)) > 11) {
      throw invalid('提示词分镜秒数与素材分析不一致。');
    }
  }
}

const leastCharacters = 70;
const speaksOfMusic = /BGM|背景音乐|无配乐|无音乐/i;
const speaksOfRendering = /渲染(与特效|方式|风格|质感|表现)?/;
const speaksOfColour = /调色与滤镜|滤镜(分析|特征|风格)?|调色/;

/** Refuses prompts that are too short or lack required parts. */
export function checkPromptQuality(prompts: readonly PromptStoryboard[], variant: PromptVariant): void {
  for (const [index, { number, prompt }] of prompts.entries()) {
    const version = variant === 'referenced' ? '带参考图版' : '纯反推版';
    const label = `${version}分镜 ${textOf(number) || index + 1}`;
    const text = textOf(prompt);
    if ([...text].length < leastCharacters) throw invalid(`${label}的提示词描述过于简略。`);
    if (!speaksOfMusic.test(text)) throw invalid(`${label}缺少 BGM 描述。`);
    const isRendered =
      text.includes('渲染与滤镜') || (speaksOfRendering.test(text) && speaksOfColour.test(text));
    if (!isRendered) throw invalid(`${label}缺少渲染与滤镜描述。`);
    if (variant === 'referenced' && text.includes('@【') && !/参考|锁定|保持|一致/.test(text)) {
      throw invalid(`${label}没有说明参考图的具体用途。`);
    }
  }
}

const shotHeader = /分镜\s*\d+\s*[｜|]\s*预估\s*(?:[\d.]+|-)\s*秒/;

/** The last check of a version before the user sees it. */
export function validateSeedanceText({
  text,
  variant,
  allowedReferenceNames,
}: {
  text: string;
  variant: PromptVariant;
  allowedReferenceNames: readonly string[];
}): void {
  if (text.trim() === '') throw invalid('提示词不能为空。');
  if (variant === 'pure' && citedNames(text).length > 0) throw invalid('纯反推版不能包含参考图引用。');
  checkCitations(text, allowedReferenceNames, '提示词');
  if (!shotHeader.test(text)) throw invalid('Seedance 提示词必须包含分镜编号和预估秒数。');
}
