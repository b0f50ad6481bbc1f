import { ChevronDown, Trash2 } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import styles from './paramSettings.module.css';
import type { ParamPreset } from './params';

interface PresetMenuProps {
  presets: readonly ParamPreset[];
  onChoose(preset: ParamPreset): void;
  onRemove(preset: ParamPreset): void;
}

export function PresetMenu({ presets, onChoose, onRemove }: PresetMenuProps) {
  const { button, popover } = usePopoverButton('dialog');
  const close = popover.onClose;

  async function remove(preset: ParamPreset) {
    close();
    const question = { title: '删除预设', message: '确定删除这个预设吗？', confirmLabel: '删除' };
    if (await confirmDialog(question)) onRemove(preset);
  }

  return (
    <>
      <Button {...button} size="sm" variant="secondary" iconRight={<ChevronDown size={14} />}>
        预设列表
      </Button>
      <Popover {...popover} className="cx-panel">
        <ul className={styles.presets}>
          {presets.length === 0 && <li>暂无预设</li>}
          {presets.map(preset => (
            <li key={preset.id}>
              <button
                type="button"
                title={preset.name}
                onClick={() => {
                  close();
                  onChoose(preset);
                }}
              >
                {preset.name}
              </button>
              <IconButton
                size="sm"
                label={`删除预设：${preset.name}`}
                title="删除预设"
                onClick={() => remove(preset)}
              >
                <Trash2 size={13} />
              </IconButton>
            </li>
          ))}
        </ul>
      </Popover>
    </>
  );
}
