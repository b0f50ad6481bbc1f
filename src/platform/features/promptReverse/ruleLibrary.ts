export type PromptReverseSceneMode = 'general' | 'commerce' | 'template';

/** Rules that shape the prompts for a target model, picked by medium, scene mode and target. */
export interface PromptRuleLibrary {
  schema_version: 1;
  library_version: string;
  entries: PromptRule[];
}

export interface PromptRule {
  key: string;
  title: string;
  category: string;
  media_types: ('image' | 'video')[];
  scene_modes: PromptReverseSceneMode[];
  target_models: string[];
  /** Smaller first. */
  priority: number;
  enabled: boolean;
  rules: string[];
  template?: unknown;
  output_contract?: unknown;
  examples?: unknown;
}

/** The one video model that prompts are written for, and the image models to choose from. */
export const promptReverseVideoTarget = 'seedance-2.0';
export const promptReverseImageTargets = ['gpt-image', 'seedream', 'banana'] as const;

type Scope = Pick<PromptRule, 'media_types' | 'scene_modes' | 'target_models'>;

const everyMode: PromptReverseSceneMode[] = ['general', 'commerce', 'template'];
const images = (...scene_modes: PromptReverseSceneMode[]): Scope => ({
  media_types: ['image'],
  scene_modes: scene_modes.length > 0 ? scene_modes : everyMode,
  target_models: [...promptReverseImageTargets],
});
const videos = (...scene_modes: PromptReverseSceneMode[]): Scope => ({
  media_types: ['video'],
  scene_modes: scene_modes.length > 0 ? scene_modes : everyMode,
  target_models: [promptReverseVideoTarget],
});
const rule = (
  key: string,
  title: string,
  category: string,
  priority: number,
  scope: Scope,
  rules: string[],
): PromptRule => ({ key, title, category, priority, enabled: true, ...scope, rules });

export const promptReverseRuleLibrary: PromptRuleLibrary = {
  schema_version: 1,
  library_version: '1.0.0',
  entries: [
    rule('image-structure', '图片提示词结构', 'structure', 10, images(), [
      '依次写主体、动作与姿态、场景、构图与镜头、光线、色彩与质感，用完整的句子连成一段',
      '最重要的特征写在最前面，每个特征只写一次',
      '用具体的外观描述代替“精美”“高级”这类评价',
    ]),
    rule('image-commerce', '商品图片', 'scene', 20, images('commerce'), [
      '先写商品的外形、比例、材质、颜色与包装文字，再写陈列与背景',
      '商品上的文字逐字保留，并用引号标出',
    ]),
    rule('image-template', '可替换的图片模板', 'scene', 20, images('template'), [
      '可以替换的内容写成方括号中的说明，例如［主体：站立的人物，占画面高度三分之二］',
      '构图、光线、色彩与版式写成固定要求',
    ]),
    rule('video-structure', '视频分镜结构', 'structure', 10, videos(), [
      '每个分镜依次写景别与机位、运镜、主体与动作、场景、光线与色彩、声音',
      '动作按先后顺序写，一个分镜只写这段时间内能完成的动作',
      '同一人物在各分镜中用同一个称呼，并重复关键的外貌特征',
    ]),
    rule('video-commerce', '商品视频', 'scene', 20, videos('commerce'), [
      '写明商品在画面中的位置、朝向和手部与商品的接触方式',
      '商品的外形、颜色与包装文字在各分镜中保持一致',
    ]),
    rule('video-template', '可替换的视频模板', 'scene', 20, videos('template'), [
      '保留镜头的节奏、运镜与转场，人物与商品写成方括号中可以替换的说明',
    ]),
  ],
};
