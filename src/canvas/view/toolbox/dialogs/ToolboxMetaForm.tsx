import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { errorMessage } from '@/common/errors';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Banner } from '@/kit/status/Banner';
import type { ToolboxMeta } from '@/storage/collections/toolboxStore';
import type { CoverChoice } from '../records';
import { toolboxLimits } from '../toolboxMeta';
import { CoverField } from './CoverField';
import styles from './dialogs.module.css';
import { TagInput } from './TagInput';

export interface MetaFormInputs {
  initial: ToolboxMeta;
  coverCandidates: readonly string[];
  /** Without a candidate, the cover is kept. */
  defaultCover: 'keep' | 'first-candidate';
  /** Offered as covers. */
  canvasNodes?: readonly CanvasNode[];
  allTags: readonly string[];
  /** Saves the toolbox. The form shows a failure; success closes the dialog. */
  onSubmit(meta: ToolboxMeta, cover: CoverChoice): Promise<void>;
  onClose(): void;
}

export interface MetaFormHandle {
  submit(): Promise<void>;
}

interface ToolboxMetaFormProps extends MetaFormInputs {
  /** Lets the button in the dialog's footer submit the form. */
  ref: Ref<MetaFormHandle> | undefined;
  isSaving: boolean;
  onSavingChange(isSaving: boolean): void;
}

/** Name, cover, tags and notes of a toolbox. A new `key` starts it anew. */
export function ToolboxMetaForm({ ref, initial, coverCandidates, isSaving, ...props }: ToolboxMetaFormProps) {
  const [meta, setMeta] = useState(initial);
  const [draft, setDraft] = useState('');
  const [error, setError] = useState('');
  const [cover, setCover] = useState((): CoverChoice => {
    const url = props.defaultCover === 'first-candidate' && coverCandidates[0];
    return url ? { kind: 'url', url } : { kind: 'keep' };
  });
  const form = useRef<HTMLFieldSetElement>(null);
  useEffect(() => {
    if (error) form.current?.firstElementChild?.scrollIntoView({ block: 'nearest' });
  }, [error]);

  async function submit() {
    setError('');
    props.onSavingChange(true);
    try {
      const typed = draft.trim();
      const isNewTag = typed && !meta.tags.includes(typed);
      await props.onSubmit(isNewTag ? { ...meta, tags: [...meta.tags, typed] } : meta, cover);
      props.onClose();
    } catch (failure) {
      setError(errorMessage(failure, '保存失败'));
    } finally {
      props.onSavingChange(false);
    }
  }
  useImperativeHandle(ref, () => ({ submit }));

  return (
    <fieldset ref={form} className={styles.form} disabled={isSaving}>
      {error && <Banner variant="err">{error}</Banner>}
      <Field label="名称">
        <TextField
          value={meta.name}
          maxLength={toolboxLimits.name}
          onChange={name => setMeta({ ...meta, name })}
          onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && void submit()}
        />
      </Field>
      <Field label="封面" isGroup>
        <CoverField
          value={cover}
          onChange={setCover}
          keptUrl={initial.coverUrl}
          candidates={coverCandidates}
          canvasNodes={props.canvasNodes}
        />
      </Field>
      <Field label="标签" isGroup>
        <TagInput
          value={meta.tags}
          onChange={tags => setMeta({ ...meta, tags })}
          draft={draft}
          onDraftChange={setDraft}
          suggestions={props.allTags}
        />
      </Field>
      <Field label="备注">
        <TextArea
          rows={4}
          value={meta.notes}
          maxLength={toolboxLimits.notes}
          onChange={notes => setMeta({ ...meta, notes })}
        />
      </Field>
    </fieldset>
  );
}
