/*
 * Links a secret code to a promoter, either an existing code that is still unbound or a new one
 * applied for in the same request. One flag switches between the two forms, and submit checks and
 * sends only the input of the form in view. The remark belongs to both.
 */
import { type FormEvent, useId, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { toast } from '@/kit/dialogs/toast';
import { Select } from '@/kit/overlays/Select';
import styles from '../referral.module.css';
import { type PromoterRow, referralClient } from '../referralClient';
import { useReferralData } from '../useReferralData';
import { useSaving } from '../useSaving';
import { LoadFailure } from '../widgets';

/** Gives a promoter one of the user's secret codes, or a new one. */
export function BindCodeDialog({ row, onClose }: { row: PromoterRow; onClose(): void }) {
  // Loaded on opening, whichever form is in view, so switching back to the list needs no new
  // request from here.
  const { data, loading, error, reload } = useReferralData(referralClient.getUnboundCodes);
  const [isNew, setNew] = useState(false);
  // A string, since the options carry their ids as strings; submit turns it back into a number.
  const [codeId, setCodeId] = useState<string>();
  // Switching forms clears neither this nor the chosen code, so the user can go back and forth
  // without losing input.
  const [code, setCode] = useState('');
  const [remark, setRemark] = useState('');
  const { isSaving, save } = useSaving();
  // Ties the footer's submit button to the form, as the button stands outside the form element.
  const formId = useId();
  const free = data?.items ?? [];

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Trimmed before the check, so a code of mere spaces counts as empty.
    const new_code = code.trim();
    if (isNew && !new_code) return toast.error('请输入新暗号内容');
    if (!isNew && !codeId) return toast.error('请选择要关联的暗号');
    // Carries either new_code or code_id, not both, even if the user has filled in both forms. An
    // empty remark is sent as an empty string.
    const body = { remark: remark.trim(), ...(isNew ? { new_code } : { code_id: Number(codeId) }) };
    const isBound = await save(
      () => referralClient.bindPromoterCode(row.promoter_id, body),
      isNew ? '已申请并关联' : '已关联',
      '关联失败',
    );
    // After a failure the dialog stays open with its input, ready for another try.
    if (isBound) onClose();
  }
  return (
    <GlobalModal
      open
      sub
      onClose={onClose}
      title={`关联暗号 — ${row.name}`}
      width={420}
      footer={
        <>
          <Button variant="ghost" className={styles.left} onClick={() => setNew(!isNew)}>
            {isNew ? '选择已有暗号' : '新建暗号'}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            关闭
          </Button>
          <Button type="submit" form={formId} disabled={isSaving}>
            {isNew ? '申请并关联' : '关联'}
          </Button>
        </>
      }
    >
      <form id={formId} className={styles.form} onSubmit={submit}>
        {isNew ? (
          <Field label="新暗号内容(申请成功后直接关联到该推广员)">
            <TextField
              autoFocus
              maxLength={10}
              placeholder="例如:Tavrel冲鸭"
              value={code}
              onChange={setCode}
            />
          </Field>
        ) : (
          <>
            <LoadFailure error={error} onRetry={reload} />
            <Field label="选择要关联的暗号(在「我的暗号」里申请,未关联的才可选)">
              <Select
                value={codeId}
                options={free.map(({ id, code }) => ({ value: String(id), label: code }))}
                placeholder={loading || free.length > 0 ? '请选择' : '暂无可关联的暗号,可切换「新建暗号」'}
                emptyLabel="暂无可关联的暗号"
                onChange={setCodeId}
              />
            </Field>
          </>
        )}
        <Field label="备注(选填)">
          <TextField maxLength={50} placeholder="例如:地推名片" value={remark} onChange={setRemark} />
        </Field>
      </form>
    </GlobalModal>
  );
}
