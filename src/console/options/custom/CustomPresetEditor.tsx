/*
 * The form in which a custom preset is created, edited or imported. The draft fills the fields
 * once, the texts then live in local state and the cover in useCover. On submit both are joined
 * and given to saveDraft under the module's field, and after that the parent is told to close, to
 * refresh and, if asked, to share.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { Modal } from '@/kit/overlays/Modal';
import type { CustomOption } from '@/storage/presets/customOptions';
import { moduleLabels, type PresetModule, presetFields } from '../dock/modules';
import { CoverField } from './CoverField';
import { type PresetDraft, type PresetTexts, saveDraft } from './drafts';
import { useCover } from './useCover';

interface CustomPresetEditorProps {
  module: PresetModule;
  draft: PresetDraft;
  /** The module's custom presets, whose names are taken. */
  presets: readonly CustomOption[];
  /** Shares the preset; left out where there is no marketplace. */
  onShare?(preset: CustomOption): void;
  onSaved(): void;
  onClose(): void;
}

const verbs = { create: '新建', edit: '编辑', import: '导入为' };

export function CustomPresetEditor({
  module,
  draft,
  presets,
  onShare,
  onSaved,
  onClose,
}: CustomPresetEditorProps) {
  // The draft is read at mount only, so another draft needs a fresh mount to show its values.
  const [texts, setTexts] = useState<PresetTexts>(draft.values);
  const [submitting, setSubmitting] = useState(false);
  const cover = useCover(draft.values.coverUrl);
  const { mode, preset } = draft;
  const name = texts.name.trim();
  // Compares trimmed names and leaves out the preset being edited, which may keep its own. '赛博 '
  // clashes with '赛博', but case counts: 'Neon' and 'neon' may both exist.
  const isNameTaken = presets.some(other => other.id !== preset?.id && other.name.trim() === name);
  // A busy cover blocks saving as well, since the url saved would still be the one from before the
  // pick.
  const canSave = name !== '' && texts.prompt.trim() !== '' && !isNameTaken && !cover.busy && !submitting;
  // Sharing is offered for neither an import nor a preset that already has a shared template, and
  // not without onShare. It also decides which button is the primary one.
  const showShare = onShare && mode !== 'import' && !preset?.sharedTemplateId;
  const saveLabel = { create: showShare ? '仅保存' : '保存', edit: '保存', import: '添加到自定义' }[mode];

  // Gives the value and the change handler of one text, ready to be spread into an input.
  const fieldOf = (field: keyof PresetTexts) => ({
    value: texts[field],
    onChange: (text: string) => setTexts({ ...texts, [field]: text }),
  });

  async function submit(shares: boolean) {
    setSubmitting(true);
    try {
      // The texts still carry the coverUrl of the draft. Picks and removals change only cover.url,
      // so it must come last and override the old one.
      const saved = await saveDraft(draft, presetFields[module], { ...texts, coverUrl: cover.url });
      // Reached only when the save has succeeded. If saveDraft throws, the form stays open with
      // its texts, and the finally block frees the buttons.
      onClose();
      onSaved();
      // Passes on the preset that saveDraft returned, not the draft, because a new draft has no
      // saved preset behind it yet.
      if (shares) onShare?.(saved);
    } finally {
      setSubmitting(false);
    }
  }

  // The message about a taken name is held back during a submit: the preset just saved may already
  // be in presets and would clash with its own name.
  return (
    <Modal
      open
      scrimClosable
      title={`${verbs[mode]}自定义${moduleLabels[module]}`}
      width={460}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button
            variant={showShare ? 'secondary' : 'primary'}
            disabled={!canSave}
            loading={submitting && !showShare}
            onClick={() => submit(false)}
          >
            {saveLabel}
          </Button>
          {showShare && (
            <Button variant="primary" disabled={!canSave} loading={submitting} onClick={() => submit(true)}>
              {mode === 'edit' ? '保存并分享' : '创建并分享'}
            </Button>
          )}
        </>
      }
    >
      <div className="cx-column">
        <Field label="名称 *">
          <TextField
            {...fieldOf('name')}
            autoFocus
            placeholder="如：我的赛博"
            error={isNameTaken && !submitting && `已有同名「${name}」，换一个名字`}
          />
        </Field>
        <Field label="描述（选填）">
          <TextField {...fieldOf('description')} placeholder="面板底部的说明文字" />
        </Field>
        <CoverField cover={cover} />
        <Field label="提示词 *">
          <TextArea {...fieldOf('prompt')} rows={4} placeholder="选中后注入最终提示词的正文，中英文均可" />
        </Field>
      </div>
    </Modal>
  );
}
