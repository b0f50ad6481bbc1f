/*
 * Assembles the settings of one run from the platform's current configuration. Each delivered
 * block except the on/off switch goes through its own parser, and the analysis model from the
 * options is then laid over the parsed models. startPromptReverse builds the object once and
 * passes it along, so the steps of a run share it.
 */
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import type { PromptReversePrompts } from '@/platform/features/promptReverse/prompts';
import type { PromptRuleLibrary } from '@/platform/features/promptReverse/ruleLibrary';
import type { PromptReverseModels, PromptReverseTuning } from '@/platform/features/promptReverse/tuning';
import type { PromptReverseVideoPrompts } from '@/platform/features/promptReverse/videoPrompts';
import type { PromptReverseOptions } from '../records';
import { parseRuleLibrary } from './ruleLibrary';
import { parseModels, parsePromptReversePrompts, parseVideoPrompts } from './templates';
import { parseTuning } from './tuning';

/** The settings of one run. */
export interface PromptReverseConfig {
  /**
   * Only reported here: a config is built with the feature off too, and startPromptReverse refuses
   * the run.
   */
  enabled: boolean;
  models: PromptReverseModels;
  prompts: PromptReversePrompts;
  tuning: PromptReverseTuning;
  ruleLibrary: PromptRuleLibrary;
  videoPrompts: PromptReverseVideoPrompts;
}

export function buildPromptReverseConfig({
  options,
}: {
  options: Pick<PromptReverseOptions, 'analysisModel'>;
}): PromptReverseConfig {
  const configs = getCurrentConfigs();
  // With 'm', both `vision` and `text` become 'm' and other delivered models stay. Without a model
  // the spread adds nothing.
  const { analysisModel } = options;
  return {
    enabled: configs['promptReverse.enabled'],
    models: {
      ...parseModels(configs['promptReverse.models']),
      ...(analysisModel && { vision: analysisModel, text: analysisModel }),
    },
    prompts: parsePromptReversePrompts(configs['promptReverse.prompts']),
    tuning: parseTuning(configs['promptReverse.tuning']),
    ruleLibrary: parseRuleLibrary(configs['promptReverse.ruleLibrary']),
    videoPrompts: parseVideoPrompts(configs['promptReverse.videoPrompts']),
  };
}
