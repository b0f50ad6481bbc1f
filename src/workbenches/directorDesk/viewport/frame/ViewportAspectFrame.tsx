/*
 * Lays the border of the shot over the live view as ordinary page elements. The overlay's measured
 * size and the chosen ratio go to computeAspectFrame, along with the space that other panels take,
 * and the rectangle that comes back is handed to the styles as custom properties. The toggle for
 * the thirds keeps no state here: a click writes to the director store, and the changed value
 * renders the lines or drops them.
 */
import { Grid3x3 } from 'lucide-react';
import type { CSSProperties } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useElementSize } from '@/kit/useElementSize';
import { director, useDirectorStore } from '../../store/director';
import { computeAspectFrame } from '../aspectFrame';
import type { FreeSpace } from '../view/pictureRegion';
import { lookedThrough } from '../view/shownView';
import styles from './frame.module.css';

function RuleOfThirds() {
  const lines = [1, 2].map(line => `${(line * 100) / 3}%`);
  return (
    // biome-ignore lint/a11y/useSemanticElements: nothing here is a form's
    <div role="group" aria-label="三分线" className={styles.thirds}>
      {lines.map(left => (
        <i key={left} role="img" aria-label="九宫格辅助线-竖线" data-upright style={{ left }} />
      ))}
      {lines.map(top => (
        <i key={top} role="img" aria-label="九宫格辅助线-横线" style={{ top }} />
      ))}
    </div>
  );
}

/** The frame over the live view that shows what a shot will contain. */
export function ViewportAspectFrame({ bottomReserve, insets }: FreeSpace) {
  const ratio = useDirectorStore(desk => desk.viewportAspectRatio);
  const hasThirds = useDirectorStore(desk => desk.viewportRuleOfThirdsEnabled);
  // A blank name becomes an empty string, which the label's filter drops together with its
  // separator.
  const cameraName = useDirectorStore(desk => lookedThrough(desk)?.name.trim());
  const [overlay, { width, height }] = useElementSize();
  const frame = computeAspectFrame(ratio, width, height, bottomReserve, insets);
  // Custom properties are inherited, so mask, label, toggle and frame can all read the same
  // rectangle. Without a frame only the bare overlay is rendered, which keeps the measured element
  // in place.
  const place = frame && {
    '--viewport-aspect-frame-left': `${frame.left}px`,
    '--viewport-aspect-frame-top': `${frame.top}px`,
    '--viewport-aspect-frame-width': `${frame.width}px`,
    '--viewport-aspect-frame-height': `${frame.height}px`,
  };
  // The label names what a click will do, while aria-pressed tells the present state.
  const toggleLabel = hasThirds ? '关闭三分线' : '开启三分线';
  return (
    <div ref={overlay} className={styles.overlay} style={place as CSSProperties}>
      {frame && frame.width > 0 && (
        <>
          {/* Blurring the live view is work for a graphics card. */}
          <div aria-hidden className={styles.mask} data-blurred={hasGraphicsCard() || undefined} />
          <span aria-hidden className={styles.label}>
            {[ratio, cameraName].filter(Boolean).join(' · ')}
          </span>
          <Tooltip content="三分构图线">
            <IconButton
              label={toggleLabel}
              aria-pressed={hasThirds}
              active={hasThirds}
              className={styles.toggle}
              onClick={() => director.setViewportRuleOfThirdsEnabled(!hasThirds)}
            >
              <Grid3x3 />
            </IconButton>
          </Tooltip>
          <section aria-label="视口画幅框" data-aspect-ratio={ratio} className={styles.frame}>
            {hasThirds && <RuleOfThirds />}
          </section>
        </>
      )}
    </div>
  );
}
