/*
 * Shows a button that opens a popover for choosing the guide over the preview. The chosen id lives
 * in the preview settings store and is looked up in the guide list. The entry found there supplies
 * the button's icon, marks its own choice as pressed and may add options below the choices. A
 * click on a choice goes through the store's toggleGuide, and nothing in the click handler closes
 * the popover.
 */
import { Grid3x3 } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Popover } from '@/kit/overlays/Popover';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { focusOnMount } from '../../ui/onMount';
import { usePreviewSettingsStore } from '../previewSettingsStore';
import styles from './guides.module.css';
import { findGuide, PLATFORM_GUIDES } from './platformGuides';

export function GuideMenu() {
  const { button, popover } = usePopoverButton('dialog');
  // The lookup returns the very object that stands in PLATFORM_GUIDES, so the choices below can be
  // compared with it by identity.
  const active = findGuide(usePreviewSettingsStore(state => state.activeGuide));
  const toggleGuide = usePreviewSettingsStore(state => state.toggleGuide);
  return (
    <>
      <Tooltip content="参考线">
        <IconButton {...button} label="参考线" active={!!active}>
          {active?.renderTriggerIcon() ?? <Grid3x3 />}
        </IconButton>
      </Tooltip>
      <Popover {...popover} align="center">
        <div role="dialog" aria-label="参考线" className={`cx-panel ${styles.menu}`}>
          <div className={styles.choices}>
            {PLATFORM_GUIDES.map(guide => (
              <button
                key={guide.id}
                type="button"
                ref={guide.id === 'grid' ? focusOnMount : undefined}
                className={styles.choice}
                aria-pressed={guide === active}
                onClick={() => toggleGuide(guide.id)}
              >
                <span className={styles.picture}>{guide.renderPreview()}</span>
                {guide.label}
              </button>
            ))}
          </div>
          {active?.renderOptions?.()}
        </div>
      </Popover>
    </>
  );
}
