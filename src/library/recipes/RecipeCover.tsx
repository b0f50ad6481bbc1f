/*
 * Draws a recipe's face: its cover as media, or a text when the mode is `prompt` or there is no
 * cover.
 */
import { TextFace } from '../pane/Card';
import { MediaTile } from '../pane/MediaTile';
import { type Recipe, recipeModeLabels } from './records';

export function RecipeCover({ recipe: { mode, coverUrl, paramsSummary } }: { recipe: Recipe }) {
  if (mode !== 'prompt' && coverUrl) return <MediaTile type={mode} url={coverUrl} />;
  return <TextFace>{paramsSummary || `${recipeModeLabels[mode]}配方`}</TextFace>;
}
