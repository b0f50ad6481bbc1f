/*
 * Lays out the preview's toolbar in three groups: the readings, the transport buttons, and the
 * menus with the fullscreen button. The menus and transport buttons get no props from here; the
 * frame rate goes to the time display, and the fullscreen state sets the last button's label and
 * icon. Key presses inside bubble to the toolbar's own handler.
 */
import { Maximize, Minimize } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { FrameRate } from '../../model/frames';
import type { Fullscreen } from '../../ui/useFullscreen';
import { GuideMenu } from '../guides/GuideMenu';
import { CanvasRatioMenu } from './CanvasRatioMenu';
import { OutputLevelMeter } from './OutputLevelMeter';
import { PreviewTimeDisplay } from './PreviewTimeDisplay';
import { TransportControls } from './TransportControls';
import styles from './toolbar.module.css';
import { PreviewQualityMenu, PreviewZoomMenu } from './viewMenus';

/** Enter presses a button that was reached with the keyboard; as a shortcut it would jump to the start instead. */
function keepEnter(event: KeyboardEvent) {
  // The query runs on the toolbar, so it finds a focused button at any depth. Stopping the
  // propagation leaves the browser's default action alone, and Enter still clicks the button.
  // Where :focus-visible does not match, the key travels on.
  if (event.key === 'Enter' && event.currentTarget.querySelector('button:focus-visible'))
    event.stopPropagation();
}

export function PreviewToolbar({ fps, fullscreen }: { fps: FrameRate; fullscreen: Fullscreen }) {
  const fullscreenLabel = fullscreen.isFullscreen ? '退出全屏' : '全屏';
  return (
    <div role="toolbar" aria-label="预览工具" className={styles.toolbar} onKeyDown={keepEnter}>
      <div className={styles.readings}>
        <PreviewTimeDisplay fps={fps} />
        <OutputLevelMeter />
      </div>
      <TransportControls />
      <div className={styles.menus}>
        <GuideMenu />
        <PreviewQualityMenu />
        <PreviewZoomMenu />
        <CanvasRatioMenu />
        <span className={styles.divider} />
        <Tooltip content={fullscreenLabel}>
          <IconButton label={fullscreenLabel} onClick={fullscreen.toggleFullscreen}>
            {fullscreen.isFullscreen ? <Minimize /> : <Maximize />}
          </IconButton>
        </Tooltip>
      </div>
    </div>
  );
}
