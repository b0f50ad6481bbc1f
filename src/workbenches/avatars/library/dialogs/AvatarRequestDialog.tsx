import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { Modal } from '@/kit/overlays/Modal';
import styles from './dialogs.module.css';

const longest = 500;

interface AvatarRequestDialogProps {
  submitting: boolean;
  error: string;
  done: boolean;
  onSubmit(text: string): void;
  onClose(): void;
}

function problemOf(length: number): string {
  if (length === 0) return '先写一句你想要什么样的数字人。';
  return length > longest ? `需求不超过 ${longest} 个字。` : '';
}

/** Asks the maker for a digital human that isn't there. */
export function AvatarRequestDialog({
  submitting,
  error,
  done,
  onSubmit,
  onClose,
}: AvatarRequestDialogProps) {
  const [text, setText] = useState('');
  const wish = text.trim();
  const { length } = [...wish];
  const problem = problemOf(length);
  if (done) {
    return (
      <Modal
        open
        sub
        title="提交成功"
        width={480}
        onClose={onClose}
        footer={<Button onClick={onClose}>知道了</Button>}
      >
        您的需求已提交，我们整理数字人时会看到它。可先使用现有数字人继续操作。
      </Modal>
    );
  }
  const close = () => !submitting && onClose();
  return (
    <Modal
      open
      sub
      title="想要什么样的数字人？"
      width={480}
      classNames={{ body: styles.stack }}
      onClose={close}
      footer={
        <div className="cx-row cx-grow">
          <span role="status" className={`cx-second cx-grow ${styles.problem}`}>
            {problem}
          </span>
          <Button variant="ghost" disabled={submitting} onClick={close}>
            取消
          </Button>
          <Button disabled={submitting || problem !== ''} onClick={() => onSubmit(wish)}>
            {submitting ? '提交中…' : '提交'}
          </Button>
        </div>
      }
    >
      <TextArea
        rows={5}
        aria-label="需求描述"
        placeholder="比如：三十岁左右的男主播，正装、办公室背景，声音沉稳一点。"
        value={text}
        onChange={setText}
      />
      <CharCounter count={length} max={longest} />
      <small>写得越具体越好：性别、年龄、穿着、场景、说话风格。</small>
      {error && <small role="alert">{error}</small>}
    </Modal>
  );
}
