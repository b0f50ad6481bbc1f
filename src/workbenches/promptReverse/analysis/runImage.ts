import { orderAnalysis } from '../asking/orderAnswer';
import type { Analysis } from '../records';
import { sourceGeometry } from '../writing/geometry';
import { writeImagePrompt } from '../writing/imagePrompt';
import type { RunImage } from './runs';

/** Turns a picture into a prompt. */
export const runImage: RunImage = async (
  { imageDataUrl, width, height, options, cfg, signal, orders, onProgress },
  deps,
) => {
  const { models, prompts, tuning } = cfg;
  const system = prompts.analysisSystem;
  const user = prompts.imageUser[options.sceneMode];
  onProgress({
    stage: 'visual',
    label: '正在分析图片',
    detail: '正在识别主体、构图、光影和材质细节。',
  });
  const seen = await orderAnalysis(
    orders,
    {
      model: models.vision,
      system,
      user,
      images: [imageDataUrl],
      temperature: tuning.temperature.image,
      timeoutMs: tuning.timeoutMs.visual,
      maxAttempts: tuning.maxAttempts.image,
      signal,
      onRetry: () =>
        onProgress({
          stage: 'visual',
          label: '正在重试分析图片',
          detail: '上一次请求未成功，正在自动重试。',
        }),
    },
    deps,
  );
  const analysis: Analysis = {
    ...seen.json,
    source_geometry: sourceGeometry(width, height),
    subtitles_enabled: false,
  };
  onProgress({
    stage: 'prompts',
    label: '正在生成提示词',
    detail: '素材和音频结果已保存，正在整理目标模型的分镜提示词。',
  });
  const written = await writeImagePrompt({ analysis, options, cfg, signal, orders }, deps);
  return {
    ...written,
    analysis,
    models: { vision: models.vision, text: models.text },
    rawAnalysis: seen.raw,
  };
};
