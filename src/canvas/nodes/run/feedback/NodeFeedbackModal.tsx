import { useState } from 'react';
import type { FeedbackQr } from '@/canvas/model/records';
import { Button } from '@/kit/controls/Button';
import { TextArea } from '@/kit/controls/TextArea';
import { Modal } from '@/kit/overlays/Modal';
import { zLayers } from '@/kit/zLayers';
import { ServiceQrDialog } from './FeedbackQrBlock';
import styles from './feedback.module.css';
import { describeFeedbackFailure } from './submitFeedback';

interface NodeFeedbackModalProps {
  reportText: string;
  /** The contact that came with the answer; it takes the form's place. */
  successQr?: FeedbackQr | null;
  /** A rejection is explained in the dialog, which stays for another try. */
  onSubmit(note: string): Promise<unknown>;
  onClose(): void;
  zIndex?: number;
}

const thanks = '反馈已提交，感谢反馈！可扫描下方二维码联系客服获取进一步帮助。';

/** Shows what is going to be sent about a failure, and takes the user's own words. */
export function NodeFeedbackModal(props: NodeFeedbackModalProps) {
  const { reportText, successQr, onSubmit, onClose, zIndex = zLayers.SUB_MODAL } = props;
  const [note, setNote] = useState('');
  const [submitting, setSubmitting] = useState(false);
  const [errorText, setErrorText] = useState('');
  if (successQr)
    return (
      <ServiceQrDialog qr={successQr} hint={thanks} closeLabel="完成" zIndex={zIndex} onClose={onClose} />
    );

  async function submit() {
    setSubmitting(true);
    setErrorText('');
    await onSubmit(note).catch(error => setErrorText(describeFeedbackFailure(error)));
    setSubmitting(false);
  }

  return (
    <Modal
      open
      scrimClosable
      title="一键反馈"
      width={480}
      zIndex={zIndex}
      initialFocus="textarea"
      onClose={() => submitting || onClose()}
      footer={
        <>
          <Button variant="secondary" disabled={submitting} onClick={onClose}>
            取消
          </Button>
          <Button disabled={submitting} onClick={submit}>
            {submitting ? '提交中…' : '提交反馈'}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <p>将上报以下技术信息与你的账号信息，帮助我们排查：</p>
        <pre>{reportText || '（无可上报的错误详情）'}</pre>
        <TextArea
          aria-label="补充说明"
          placeholder="补充说明发生了什么，也可留微信号/手机号客服人员添加您处理（选填）"
          rows={3}
          maxLength={1000}
          disabled={submitting}
          value={note}
          onChange={setNote}
        />
        {errorText && <p role="alert">{errorText}</p>}
      </div>
    </Modal>
  );
}
