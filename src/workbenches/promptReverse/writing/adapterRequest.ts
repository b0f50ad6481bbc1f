import type { PromptReversePrompts } from '@/platform/features/promptReverse/prompts';
import type {
  PromptReverseSceneMode,
  PromptRuleLibrary,
} from '@/platform/features/promptReverse/ruleLibrary';
import { hardRequirementsFor, mediaKindOfTarget, selectLibraryRules } from '../config/ruleLibrary';
import type { Analysis, AudioRecord, PromptReference } from '../records';

export interface AdapterRequest {
  analysis: Analysis;
  sceneMode: PromptReverseSceneMode;
  targetModel: string;
  references: readonly PromptReference[];
  audio: Partial<AudioRecord>;
  prompts: PromptReversePrompts;
  ruleLibrary: PromptRuleLibrary;
}

const exampleShot = (prompt: string) => ({
  number: 1,
  start_ms: 0,
  end_ms: 4000,
  estimated_seconds: 4,
  prompt,
});

const videoSchema = {
  pure_version: [exampleShot('完整分镜提示词')],
  referenced_version: [
    exampleShot('明确说明 @【参考图名称】用于锁定什么对象和哪些可见特征，再给出完整分镜提示词'),
  ],
};

/** Asks a text model to turn an analysis into prompts for the target model. */
export function buildAdapterUserText(request: AdapterRequest): string {
  const { analysis, sceneMode, targetModel, references, audio, prompts, ruleLibrary } = request;
  const body = {
    task: '根据素材基础分析生成目标模型提示词',
    prompt_library_version: String(ruleLibrary.library_version),
    prompt_library_rules: selectLibraryRules(ruleLibrary, { sceneMode, targetModel }),
    target_model: targetModel,
    // No other field of a reference leaves this machine, least of all its picture.
    allowed_references: references.map(({ token, name, role, source, timestamp_ms }) => ({
      token,
      name,
      role,
      source,
      timestamp_ms,
    })),
    analysis,
    audio,
    hard_requirements: hardRequirementsFor(prompts, {
      bgmEnabled: audio.bgm_enabled !== false,
      subtitlesEnabled: analysis.subtitles_enabled === true,
    }),
    output_schema: mediaKindOfTarget(targetModel) === 'video' ? videoSchema : { prompt: '完整图片提示词' },
  };
  return prompts.adapterUserPrefix + JSON.stringify(body);
}
