import { type FormEvent, useId, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { toast } from '@/kit/dialogs/toast';
import styles from '../referral.module.css';
import { type PromoterRow, referralClient } from '../referralClient';
import { useSaving } from '../useSaving';

/** Without a row it makes a promoter. */
export function PromoterNameDialog({ row, onClose }: { row?: PromoterRow; onClose(): void }) {
  const [name, setName] = useState(row?.name ?? '');
  const { isSaving, save } = useSaving();
  const formId = useId();
  async function submit(event: FormEvent) {
    event.preventDefault();
    const text = name.trim();
    if (!text) return toast.error('名称不能为空');
    const isSaved = row
      ? await save(() => referralClient.renamePromoter(row.promoter_id, text), '已保存', '保存失败')
      : await save(() => referralClient.createPromoter(text), '推广员已创建', '创建失败');
    if (isSaved) onClose();
  }
  return (
    <GlobalModal
      open
      sub
      onClose={onClose}
      title={row ? '改名' : '新建推广员'}
      width={420}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            取消
          </Button>
          <Button type="submit" form={formId} disabled={isSaving}>
            {row ? '保存' : '创建'}
          </Button>
        </>
      }
    >
      <form id={formId} className={styles.form} onSubmit={submit}>
        <Field label="推广员名称(给分发人起个名字,方便区分)">
          <TextField
            autoFocus
            maxLength={50}
            placeholder="例如:老张 / 老李 / 抖音代理"
            value={name}
            onChange={setName}
          />
        </Field>
        {!row && <small>创建后在列表里展开他的明细,给他新链接、关联暗号。</small>}
      </form>
    </GlobalModal>
  );
}
