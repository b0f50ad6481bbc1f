/*
 * Edits a preset's name and two texts as local drafts, and hands the finished preset to `onSave`.
 * Nothing reaches the caller before that, so cancelling simply drops the drafts. Storing the
 * preset is the caller's work.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import type { PrefixSuffixPreset } from './presets';

interface PresetDialogProps {
  /** A new one is made when left out. */
  preset?: PrefixSuffixPreset;
  onSave(preset: PrefixSuffixPreset): void;
  onClose(): void;
}

export function PresetDialog({ preset, onSave, onClose }: PresetDialogProps) {
  // The drafts take their start values only on mounting. The caller has to mount the dialog anew
  // for each preset, as the panel does by removing it on closing.
  const [name, setName] = useState(preset?.name ?? '');
  const [prefix, setPrefix] = useState(preset?.prefix ?? '');
  const [suffix, setSuffix] = useState(preset?.suffix ?? '');
  // Only the name is required: "  " is refused, while both texts may be empty.
  const canSave = name.trim() !== '';

  function save() {
    // Enter in the name field calls this directly, past the disabled button.
    if (!canSave) return;
    // An edited preset keeps its id, so it remains the same entry. The name is trimmed, but the
    // texts keep their outer spaces and line breaks.
    onSave({ id: preset?.id ?? String(Date.now()), name: name.trim(), prefix, suffix });
    onClose();
  }

  return (
    <Modal
      open
      scrimClosable
      title={preset ? '编辑预设' : '新建预设'}
      width={420}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button variant="primary" disabled={!canSave} onClick={save}>
            {preset ? '保存' : '新建'}
          </Button>
        </>
      }
    >
      <div className="cx-column">
        <Field label="预设名称">
          <TextField
            autoFocus
            value={name}
            placeholder="请输入预设名称"
            onChange={setName}
            onKeyDown={event => {
              // While an input method is composing, Enter belongs to it and must not save a
              // half-typed name.
              if (event.key !== 'Enter' || isComposingKey(event)) return;
              // The focus returns to the button that opened the dialog, and the key would press it.
              event.preventDefault();
              save();
            }}
          />
        </Field>
        <Field label="前缀内容">
          <TextArea rows={3} value={prefix} placeholder="添加在提示词前面的内容..." onChange={setPrefix} />
        </Field>
        <Field label="后缀内容">
          <TextArea rows={3} value={suffix} placeholder="添加在提示词后面的内容..." onChange={setSuffix} />
        </Field>
      </div>
    </Modal>
  );
}
