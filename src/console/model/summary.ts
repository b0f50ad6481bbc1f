import type { GenerationConfig } from '@/models/contract/generationConfig';
import { summarizeImageParams } from './image/imageChoices';
import { summarizeSunoParams } from './music/sunoOptions';
import type { ParamsContext } from './records';
import { summarizeAudioParams } from './speech/speechRules';
import { summarizeVideoParams } from './video/videoChoices';

/** The settings in one line, for their chip and for the result's details. Empty where there is nothing to set. */
export function summarizeParams(ctx: ParamsContext, config: GenerationConfig): string {
  const { id, mode } = ctx.model;
  if (mode === 'IMAGE') return summarizeImageParams(ctx, config).join(' · ');
  if (mode === 'VIDEO') return summarizeVideoParams(ctx, config).join(' · ');
  if (id === 'suno_music') return summarizeSunoParams(config).join(' · ');
  return summarizeAudioParams(id, config, ctx.counts);
}
