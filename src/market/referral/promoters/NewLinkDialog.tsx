/*
 * Creates a promoter's link in two steps within one dialog: a form for the remark, then the
 * finished link with buttons to copy it or show its QR code. Whether `seq` is set decides which
 * step shows, in the body as well as in the footer.
 */
import { type FormEvent, useId, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { inviteLink } from '../figures';
import styles from '../referral.module.css';
import { type PromoterRow, referralClient } from '../referralClient';
import { useSaving } from '../useSaving';

interface NewLinkDialogProps {
  row: PromoterRow;
  affCode: string;
  onShowPoster(link: string): void;
  onClose(): void;
}

/** Makes a link that tells who has spread it. */
export function NewLinkDialog({ row, affCode, onShowPoster, onClose }: NewLinkDialogProps) {
  const [remark, setRemark] = useState('');
  // Set once the site has answered and not cleared again, so another link needs a newly mounted
  // dialog.
  const [seq, setSeq] = useState<string>();
  const { isSaving, save } = useSaving();
  // Connects the submit button in the footer with the form in the body.
  const formId = useId();
  // Worked out at each render, so it fills in by itself if affCode arrives late. While affCode is
  // empty this is an empty string even after the link was made, and the dialog then shows a hint
  // instead.
  const link = inviteLink(affCode, seq);
  function generate(event: FormEvent) {
    event.preventDefault();
    // `seq` is set inside the saved action: if the request fails, that step isn't reached, and the
    // form stays with its remark.
    void save(
      async () => setSeq((await referralClient.createPromoterLink(row.promoter_id, remark.trim())).seq),
      '链接已生成',
      '生成失败',
    );
  }
  // Once there is a link, the submit button gives way to a closing one, so the same form can't
  // create a second.
  const footer = seq ? (
    <Button onClick={onClose}>完成</Button>
  ) : (
    <>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button type="submit" form={formId} disabled={isSaving}>
        生成
      </Button>
    </>
  );
  return (
    <GlobalModal open sub onClose={onClose} title={`新链接 — ${row.name}`} width={420} footer={footer}>
      {seq ? (
        <div className={styles.form}>
          推广链接(发给推广员去宣发)
          {link ? (
            <>
              <code>{link}</code>
              <div className="cx-wrap">
                <Button size="sm" variant="secondary" onClick={() => copyWithToast(link, '已复制')}>
                  复制
                </Button>
                <Button size="sm" variant="secondary" onClick={() => onShowPoster(link)}>
                  邀请二维码
                </Button>
              </div>
            </>
          ) : (
            <small>链接已生成,展开该推广员明细即可查看完整链接。</small>
          )}
          {remark.trim() && <small>备注:{remark.trim()}</small>}
        </div>
      ) : (
        <form id={formId} className={styles.form} onSubmit={generate}>
          <Field label="备注(选填)">
            <TextField
              autoFocus
              maxLength={50}
              placeholder="例如:发群里 / 贴吧用"
              value={remark}
              onChange={setRemark}
            />
          </Field>
        </form>
      )}
    </GlobalModal>
  );
}
