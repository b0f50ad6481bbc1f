/*
 * Shows a modal that is open as long as it is mounted and offers to set up the key now or later.
 * It holds only the state of its checkbox; unmounting it and acting on the answer are left to the
 * two callbacks of the caller.
 */
import { ArrowRight, KeyRound } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { Note, Section } from '../pieces';
import styles from '../settings.module.css';

interface ParloSetupPromptProps {
  /**
   * Gets the state of the checkbox at the moment of dismissal. Going to the settings doesn't
   * report it.
   */
  onDismiss(neverAgain: boolean): void;
  onGoToSettings(): void;
}

/** For a user who is logged in and has no gateway key. */
export function ParloSetupPrompt({ onDismiss, onGoToSettings }: ParloSetupPromptProps) {
  const [neverAgain, setNeverAgain] = useState(false);
  // Shared by the modal's own closing and the "later" button, so that both hand over the checkbox.
  const dismiss = () => onDismiss(neverAgain);
  return (
    <GlobalModal
      open
      onClose={dismiss}
      width={400}
      scrimClosable={false}
      title={
        <span className={`cx-row ${styles.title}`}>
          <KeyRound aria-hidden />
          开始配置 Parlo AI
        </span>
      }
      footer={
        <>
          <Button variant="ghost" onClick={dismiss}>
            稍后再说
          </Button>
          <Button iconRight={<ArrowRight />} onClick={onGoToSettings}>
            立即配置
          </Button>
        </>
      }
    >
      <Section>
        <span>检测到你已登录，但还未配置Parlo AI 的 API Key。</span>
        <Note>完成配置后即可使用Parlo AI 的图像、视频、文本等能力。点击下方按钮前往设置。</Note>
        <Checkbox label="不再提示" checked={neverAgain} onChange={setNeverAgain} />
      </Section>
    </GlobalModal>
  );
}
