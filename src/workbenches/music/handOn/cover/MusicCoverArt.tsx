import { type CSSProperties, memo } from 'react';
import { classNames } from '@/kit/classNames';
import type { MusicCover } from '../../model/musicWork';
import { buildMusicCoverSvg } from './coverShapes';
import { coverInk, coverPalette, coverShade } from './palettes';
import './cover.css';

interface MusicCoverArtProps {
  cover: MusicCover;
  className?: string;
}

export const MusicCoverArt = memo(function MusicCoverArt({ cover, className }: MusicCoverArtProps) {
  const [first, second] = coverPalette(cover.palette);
  const colours = {
    '--mwb-c1': `var(${first})`,
    '--mwb-c2': `var(${second})`,
    '--mwb-ink': coverInk,
    '--mwb-shade': coverShade,
  } as CSSProperties;
  return (
    <span aria-hidden className={classNames('mwb-cover', className)} style={colours}>
      <svg
        aria-hidden
        viewBox="0 0 100 100"
        preserveAspectRatio="xMidYMid slice"
        // biome-ignore lint/security/noDangerouslySetInnerHtml: made of numbers only, and of up to 63 shapes.
        dangerouslySetInnerHTML={{ __html: buildMusicCoverSvg(cover) }}
      />
    </span>
  );
});
