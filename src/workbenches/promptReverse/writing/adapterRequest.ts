import { type OrderedQuestion, orderAnalysis } from '../asking/orderAnswer';
import type { AnalysisDeps } from '../asking/requestAnalysisJson';
import { hardRequirementsFor, mediaKindOfTarget, selectLibraryRules } from '../config/ruleLibrary';
import { isRemark } from '../model/doubt';
import type { AudioRecord, ModelAnswer, PromptReference } from '../records';
import type { StageInput } from './stages';

interface AdapterRequest extends Pick<OrderedQuestion, 'check'> {
  targetModel: string;
  references: readonly PromptReference[];
  audio: Partial<AudioRecord>;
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

/** A sign that the first model couldn't read is none that says "无法辨认". */
const withoutRemarks = (_key: string, value: unknown) =>
  typeof value === 'string' && isRemark(value) ? '' : value;

/** Asks a text model to turn an analysis into prompts for the target model. */
export function askAdapter(
  { analysis, options: { sceneMode }, cfg, signal, orders }: StageInput,
  { targetModel, references, audio, check }: AdapterRequest,
  deps?: AnalysisDeps,
): Promise<ModelAnswer> {
  const { prompts, ruleLibrary, models, tuning } = cfg;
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
    analysis: JSON.parse(JSON.stringify(analysis, withoutRemarks)),
    audio,
    hard_requirements: hardRequirementsFor(prompts, {
      bgmEnabled: audio.bgm_enabled !== false,
      subtitlesEnabled: analysis.subtitles_enabled === true,
    }),
    output_schema: mediaKindOfTarget(targetModel) === 'video' ? videoSchema : { prompt: '完整图片提示词' },
  };
  const question = {
    model: models.text,
    system: prompts.adapterSystem,
    user: prompts.adapterUserPrefix + JSON.stringify(body),
    temperature: tuning.temperature.adapter,
    timeoutMs: tuning.timeoutMs.prompt,
    signal,
    check,
  };
  return orderAnalysis(orders, question, deps);
}
