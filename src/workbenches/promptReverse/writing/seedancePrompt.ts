import { isRecord } from '@/common/isRecord';
import { promptReverseVideoTarget } from '@/platform/features/promptReverse/ruleLibrary';
import type { AnalysisDeps } from '../asking/requestAnalysisJson';
import { canFallBack, isReverseError } from '../asking/reverseError';
import { ruleIdentity } from '../config/ruleLibrary';
import { fillTemplate } from '../config/templates';
import { addText, isEmptyValue, numberOr } from '../model/values';
import type { Fields, PromptStoryboard, PromptVariant, PromptVersion } from '../records';
import { askAdapter } from './adapterRequest';
import { assembleSeedanceText } from './assembleSeedanceText';
import { composeStoryboardPrompts } from './composing/composeStoryboardPrompts';
import {
  checkAgainstAnalysis,
  checkPromptQuality,
  readBothVersions,
  validateSeedanceText,
} from './promptChecks';
import type { VideoStageInput, VideoStageResult } from './stages';

type BothVersions = Record<PromptVariant, PromptStoryboard[]>;

interface WrittenPrompts {
  versions: BothVersions;
  promptSource: VideoStageResult['promptSource'];
  rawAdapter: string;
}

function checkBoth({ pure, referenced }: BothVersions, { analysis }: VideoStageInput): void {
  checkAgainstAnalysis(pure, analysis);
  checkAgainstAnalysis(referenced, analysis);
  checkPromptQuality(pure, 'pure');
  checkPromptQuality(referenced, 'referenced');
}

async function askForBoth(input: VideoStageInput, deps?: AnalysisDeps): Promise<WrittenPrompts> {
  const { analysis, references, audio, options, cfg } = input;
  function read(answer: Fields): BothVersions {
    const versions = readBothVersions(
      answer,
      references.map(({ name }) => name),
    );
    const texts = { ...cfg.videoPrompts, isTemplate: options.sceneMode === 'template' };
    composeStoryboardPrompts(versions.pure, analysis, texts);
    composeStoryboardPrompts(versions.referenced, analysis, texts);
    checkBoth(versions, input);
    return versions;
  }
  const request = { targetModel: promptReverseVideoTarget, references, audio, check: read };
  const { json, raw } = await askAdapter(input, request, deps);
  return { versions: read(json), promptSource: 'adapter', rawAdapter: raw };
}

/** Writes prompts from the analysis alone; nothing when that doesn't describe every shot. */
function writeLocally(input: VideoStageInput, reason: string): WrittenPrompts | undefined {
  const { analysis, references, cfg } = input;
  const { videoPrompts } = cfg;
  const shots = analysis.storyboards;
  if (!Array.isArray(shots) || shots.length === 0 || !shots.every(isRecord)) return undefined;
  const pure = shots.map(
    (shot, index): PromptStoryboard => ({
      number: isEmptyValue(shot.number) ? index + 1 : Math.trunc(numberOr(shot.number, index + 1)),
      start_ms: Math.trunc(numberOr(shot.start_ms, 0)),
      end_ms: Math.trunc(numberOr(shot.end_ms, 0)),
      estimated_seconds: Math.round(numberOr(shot.estimated_seconds, 0) * 100) / 100,
      prompt: videoPrompts.fallbackPlaceholderPrompt,
    }),
  );
  composeStoryboardPrompts(pure, analysis, videoPrompts);
  const clauses = references.map(({ name, role }) =>
    fillTemplate(videoPrompts.referenceClauseTemplate, {
      name,
      role: role || videoPrompts.defaultReferenceRole,
    }),
  );
  const binding = clauses.length > 0 ? `参考${clauses.join('；')}。\n` : '';
  const referenced = structuredClone(pure).map(shot => ({ ...shot, prompt: `${binding}${shot.prompt}` }));
  const versions = { pure, referenced };
  checkBoth(versions, input);
  addText(analysis, 'warnings', videoPrompts.fallbackWarning);
  const rawAdapter = JSON.stringify({ recovery: 'structured_analysis_fallback', reason });
  return { versions, promptSource: 'fallback', rawAdapter };
}

async function writeVersions(input: VideoStageInput, deps?: AnalysisDeps): Promise<WrittenPrompts> {
  try {
    return await askForBoth(input, deps);
  } catch (error) {
    if (!canFallBack(error) && !isReverseError(error, 'AI_MODEL_UNAVAILABLE')) throw error;
    input.log?.('adapter-fallback', error.code);
    const local = writeLocally(input, error.code);
    if (!local) throw error;
    return local;
  }
}

/**
 * Writes a film's prompts in both versions from its analysis. Costs one request. When the model's answer can't be used,
 * the studio writes the prompts itself, and the analysis gets a warning.
 */
export async function buildSeedancePrompt(
  input: VideoStageInput,
  deps?: AnalysisDeps,
): Promise<VideoStageResult> {
  const { analysis, references, options, cfg } = input;
  const { versions, promptSource, rawAdapter } = await writeVersions(input, deps);
  const texts = { ...cfg.prompts, bgmOff: cfg.videoPrompts.bgmOff };
  const finish = (variant: PromptVariant): PromptVersion => {
    const storyboards = versions[variant];
    const displayText = assembleSeedanceText(storyboards, analysis, texts);
    validateSeedanceText({
      text: displayText,
      variant,
      allowedReferenceNames: references.map(({ name }) => name),
    });
    return { storyboards, displayText };
  };
  return {
    prompts: { pure: finish('pure'), referenced: finish('referenced') },
    ...ruleIdentity(cfg.ruleLibrary, {
      sceneMode: options.sceneMode,
      targetModel: promptReverseVideoTarget,
    }),
    promptSource,
    rawAdapter,
  };
}
