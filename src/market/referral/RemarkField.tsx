import { type KeyboardEvent, useRef, useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import styles from './referral.module.css';
import { useSaving } from './useSaving';
import { LinkButton } from './widgets';

const mostCharacters = 50;

/** A remark that is edited where it stands. Leaving the field saves it. */
export function RemarkField({
  remark,
  emptyText,
  onSave,
}: {
  remark?: string;
  emptyText?: string;
  onSave(remark: string): Promise<unknown>;
}) {
  const [draft, setDraft] = useState<string>();
  const { isSaving, save } = useSaving();
  // The field may hear that it lost the focus when Escape takes it away.
  const isGivenUp = useRef(false);

  if (draft === undefined) {
    return (
      <span className={styles.remark}>
        {remark ? <span title={remark}>{remark}</span> : emptyText && <small>{emptyText}</small>}
        <LinkButton
          onClick={() => {
            isGivenUp.current = false;
            setDraft(remark ?? '');
          }}
        >
          {remark ? '编辑' : '添加备注'}
        </LinkButton>
      </span>
    );
  }

  async function commit() {
    const text = draft?.trim() ?? '';
    if (isGivenUp.current) return;
    if ([...text].length > mostCharacters) return toast.error(`备注最多 ${mostCharacters} 字`);
    if (await save(() => onSave(text), text ? '备注已保存' : '备注已清除', '保存失败')) setDraft(undefined);
  }
  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (isComposingKey(event)) return;
    if (event.key === 'Enter') event.currentTarget.blur();
    if (event.key !== 'Escape') return;
    // The window stays open.
    event.stopPropagation();
    isGivenUp.current = true;
    setDraft(undefined);
  }
  return (
    <TextField
      autoFocus
      aria-label="备注"
      placeholder="输入备注,回车保存"
      maxLength={mostCharacters}
      disabled={isSaving}
      value={draft}
      onChange={setDraft}
      onBlur={commit}
      onKeyDown={onKeyDown}
    />
  );
}
