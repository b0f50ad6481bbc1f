/*
 * Lets the user switch between named prefix and suffix pairs, and make, edit or delete them. Two
 * things are kept apart: the pair in effect belongs to the caller and changes through `onChange`,
 * while the presets are a shared list in their own store. No link by id joins them, so a preset
 * counts as chosen when its texts equal the pair in effect. The dialog only collects the input;
 * `save` here updates both sides.
 */
import { Brackets, Eye, Pencil, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { isEqual } from '@/canvas/model/plainValues';
import type { PrefixSuffix } from '@/generation/prompt/records';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { CornerActions } from '../panels/CornerActions';
import { OptionPanel } from '../panels/OptionPanel';
import panel from '../panels/panel.module.css';
import type { PanelControl } from '../panels/useConsolePanels';
import { noChoices } from '../records';
import { PresetDialog } from './PresetDialog';
import styles from './prefixSuffix.module.css';
import {
  type PrefixSuffixPreset,
  pairOf,
  removePreset,
  savePreset,
  summarizePair,
  summarizePreset,
  usePrefixSuffixPresets,
} from './presets';

interface PrefixSuffixPanelProps {
  control: PanelControl;
  prefixSuffix: PrefixSuffix;
  onChange(prefixSuffix: PrefixSuffix): void;
}

/**
 * Deletes from the list only. The pair in effect stays as it is, even if it came from this preset.
 */
async function askToRemove({ id, name }: PrefixSuffixPreset) {
  const question = { title: '删除预设', message: `确定删除预设「${name}」吗？`, confirmLabel: '删除' };
  if (await confirmDialog(question)) removePreset(id);
}

/**
 * Infinity lifts the limit of 60 characters per text that the chip's tooltip has.
 */
const showContent = (preset: PrefixSuffixPreset) =>
  toast.info(`预设「${preset.name}」\n${summarizePreset(preset, Infinity)}`);

/** The texts before and after every prompt, and the named pairs that the user switches between. */
export function PrefixSuffixPanel({ control, prefixSuffix, onChange }: PrefixSuffixPanelProps) {
  const { presets } = usePrefixSuffixPresets();
  // Undefined: no dialog. An empty object: the dialog makes a new preset. With `preset`: it edits
  // that one.
  const [dialog, setDialog] = useState<{ preset?: PrefixSuffixPreset }>();
  // Empty exactly when both texts are empty, so it also serves as the test for whether anything is
  // set. A prefix of one space counts as set.
  const summary = summarizePair(prefixSuffix);
  // Two presets with the same texts are both marked. A preset with two empty texts never is, since
  // nothing is then in effect.
  const isInEffect = (preset: PrefixSuffixPreset) => summary !== '' && isEqual(pairOf(preset), prefixSuffix);

  function save(preset: PrefixSuffixPreset) {
    // `dialog.preset` still has the texts from before the edit. If the prefix "x" is in effect and
    // becomes "y", the caller gets "y" too; otherwise "x" would go on being used and no longer
    // match its preset. Editing a preset that isn't in effect leaves the current pair alone.
    if (dialog?.preset && isInEffect(dialog.preset)) onChange(pairOf(preset));
    // The list in memory is updated before the write to the device, so the preset's chip shows
    // even when that write fails.
    if (savePreset(preset)) toast.success(`已${dialog?.preset ? '更新' : '新建'}预设「${preset.name}」`);
    else toast.warning(`预设「${preset.name}」无法写入本机，仅在本次使用中有效`);
  }

  return (
    <OptionPanel
      persistent
      control={control}
      icon={Brackets}
      buttonText="前后缀"
      title="前后缀设置"
      isOn={summary !== ''}
      width={400}
      closeLabel="关闭（保留当前设置）"
    >
      <div className={panel.body}>
        <p className={styles.heading}>
          预设<span className="cx-note">点预设即生效；要改预设内容，用它右上角的 ✎</span>
        </p>
        <div className={styles.presets}>
          {presets.map(preset => (
            <CornerActions
              key={preset.id}
              raised
              actions={[
                { label: '查看内容', icon: Eye, onClick: () => showContent(preset) },
                { label: '编辑预设', icon: Pencil, onClick: () => setDialog({ preset }) },
                { label: '删除预设', icon: Trash2, onClick: () => askToRemove(preset) },
              ]}
            >
              <Chip selected={isInEffect(preset)} onSelect={() => onChange(pairOf(preset))}>
                <span className={styles.name} title={summarizePreset(preset)}>
                  {preset.name}
                </span>
              </Chip>
            </CornerActions>
          ))}
          <button type="button" className={`${panel.add} ${styles.add}`} onClick={() => setDialog({})}>
            <Plus size={13} aria-hidden />
            新建预设
          </button>
        </div>
      </div>
      <footer className={`${panel.footer} ${styles.footer}`}>
        <p className={panel.summary}>{summary || <span className="cx-note">当前没有前后缀</span>}</p>
        {summary && (
          <Button size="sm" variant="ghost" onClick={() => onChange(noChoices.prefixSuffix)}>
            清除选择
          </Button>
        )}
      </footer>
      {dialog && <PresetDialog preset={dialog.preset} onSave={save} onClose={() => setDialog(undefined)} />}
    </OptionPanel>
  );
}
