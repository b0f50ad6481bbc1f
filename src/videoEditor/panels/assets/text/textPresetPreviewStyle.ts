/*
 * Maps a preset's params to CSS for its small preview, leaving out properties that are unset or of
 * the wrong type.
 */
import type { CSSProperties } from 'react';
import { clamp } from '../../../model/numbers';
import { type ElementParams, readNumberParam } from '../../../model/params';

/** A preset's look, scaled down to a card. */
export function textPresetPreviewStyle(params: ElementParams): CSSProperties {
  const { fontWeight, fontStyle, textDecoration, color, 'background.color': backgroundColor } = params;
  const letterSpacing = readNumberParam(params, 'letterSpacing', 0);
  // Both are needed: a colour alone doesn't switch the background on.
  const hasBackground = params['background.enabled'] === true && typeof backgroundColor === 'string';
  // Font sizes are kept between 0.6 and 1.1 rem, so large presets look alike: 22 gives about 0.76,
  // 14 would give 0.48 and becomes 0.6, and 48 would give 1.65 and becomes 1.1. Letter spacing is
  // divided by 8, so 4 becomes 0.5px.
  return {
    maxWidth: '100%',
    fontSize: `${clamp((readNumberParam(params, 'fontSize', 16) / 16) * 0.55, 0.6, 1.1)}rem`,
    fontWeight: fontWeight === 'bold' ? 700 : 400,
    ...(fontStyle === 'italic' && { fontStyle }),
    ...(typeof textDecoration === 'string' && textDecoration !== 'none' && { textDecoration }),
    ...(letterSpacing > 0 && { letterSpacing: `${letterSpacing / 8}px` }),
    ...(typeof color === 'string' && { color }),
    ...(hasBackground && { backgroundColor, borderRadius: 3, padding: '1px 6px' }),
  };
}
