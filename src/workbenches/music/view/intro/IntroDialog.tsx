import { Sparkles } from 'lucide-react';
import { useRef, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { DialogTitle } from '../DialogTitle';
import styles from './intro.module.css';
import { introPages } from './introPages';

interface IntroDialogProps {
  open: boolean;
  onClose(): void;
}

export function IntroDialog({ open, onClose }: IntroDialogProps) {
  const [index, setIndex] = useState(0);
  const [wasOpen, setWasOpen] = useState(open);
  if (open !== wasOpen) {
    setWasOpen(open);
    if (open) setIndex(0);
  }
  const forward = useRef<HTMLButtonElement>(null);
  const page = introPages[index];
  const isLast = index === introPages.length - 1;
  if (!page) return null;

  function goBack() {
    setIndex(index - 1);
    // The button that was pressed is disabled on the first page.
    if (index === 1) forward.current?.focus();
  }

  const { icon: Icon, title, lines } = page;
  return (
    <Modal
      sub
      open={open}
      width={520}
      title={<DialogTitle icon={Sparkles}>功能介绍</DialogTitle>}
      initialFocus=".cx-btn-primary"
      onClose={onClose}
      footer={
        <div className={styles.foot}>
          <Button variant="ghost" onClick={onClose}>
            跳过
          </Button>
          <fieldset aria-label="页码" className={styles.dots}>
            {introPages.map((other, place) => (
              <button
                key={other.title}
                type="button"
                aria-label={`第 ${place + 1} 页：${other.title}`}
                aria-current={place === index ? 'step' : undefined}
                onClick={() => setIndex(place)}
              />
            ))}
          </fieldset>
          <Button variant="secondary" disabled={index === 0} onClick={goBack}>
            上一步
          </Button>
          <Button ref={forward} onClick={isLast ? onClose : () => setIndex(index + 1)}>
            {isLast ? '开始使用' : '下一步'}
          </Button>
        </div>
      }
    >
      <div aria-live="polite" className={styles.page}>
        <Icon size={40} aria-hidden />
        <h3>{title}</h3>
        {lines.map(line => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </Modal>
  );
}
