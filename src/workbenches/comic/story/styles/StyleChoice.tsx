import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Modal } from '@/kit/overlays/Modal';
import { LazyImage } from '@/kit/status/LazyImage';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { switchStyle } from '../../editor/projectEdits';
import { defaultStyleId } from '../../project/comicProject';
import { countOutdatedBy } from '../../project/madeFrom';
import { currentComic } from '../../project/patch';
import type { ComicStylePreset } from '../../records';
import { useComicPromptSet } from '../promptSet';
import styles from './styles.module.css';

/** Gives the comic a style, and answers whether it has that style now. */
async function chooseStyle(nodeId: string, { styleId, name }: ComicStylePreset): Promise<boolean> {
  const comic = currentComic(nodeId);
  const outdated = countOutdatedBy(comic, { meta: { ...comic.meta, styleId } });
  const mayChange =
    outdated === 0 ||
    (await confirmDialog({
      title: '更换画面风格',
      message: `更换为「${name}」将导致 ${outdated} 页标记为「待重新生成」，继续？`,
      confirmLabel: '继续更换',
    }));
  if (mayChange) switchStyle(nodeId, styleId, name || styleId);
  return mayChange;
}

const styleNote = ({ subtitle, content }: ComicStylePreset) => subtitle || content.slice(0, 50) || '—';

interface StylePickerProps {
  presets: readonly ComicStylePreset[];
  currentId: string;
  onClose(): void;
}

function StylePicker({ presets, currentId, onClose }: StylePickerProps) {
  const { nodeId } = useComicWorkbench();
  return (
    <Modal open scrimClosable width={860} title="画面风格" onClose={onClose}>
      <div className={`cx-row cx-note ${styles.facts}`}>
        <span>点击即可应用</span>
        <Chip>共 {presets.length} 种画风</Chip>
        <Chip>默认 · 暗黑系</Chip>
      </div>
      <div className={styles.grid}>
        {presets.map(preset => (
          <button
            key={preset.styleId}
            type="button"
            aria-pressed={preset.styleId === currentId}
            onClick={async () => (await chooseStyle(nodeId, preset)) && onClose()}
          >
            <span className={styles.picture}>
              {preset.previewImage && <LazyImage src={preset.previewImage} alt="" />}
              {preset.isDefault && <em>默认</em>}
            </span>
            <strong>{preset.name || preset.styleId}</strong>
            <small className="cx-fine">{styleNote(preset)}</small>
          </button>
        ))}
      </div>
    </Modal>
  );
}

/** Shows the style of all pages, and lets the user choose another. */
export function StyleChoice() {
  const presets = useComicPromptSet().styles;
  const currentId = useComic(({ meta }) => meta.styleId || defaultStyleId);
  const current = presets.find(({ styleId }) => styleId === currentId);
  const [isOpen, setOpen] = useState(false);
  return (
    <section>
      <h3>画面风格</h3>
      <div className={styles.current}>
        {current?.previewImage && <LazyImage src={current.previewImage} alt="" />}
        <span>
          <strong>{current?.name ?? currentId}</strong>
          <small className="cx-fine">{current && styleNote(current)}</small>
        </span>
        <Button size="sm" variant="secondary" onClick={() => setOpen(true)}>
          更换
        </Button>
      </div>
      {isOpen && <StylePicker presets={presets} currentId={currentId} onClose={() => setOpen(false)} />}
    </section>
  );
}
