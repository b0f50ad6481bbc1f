/*
 * Tries to fill a work in without a question and opens `TargetDialog` when a place must be chosen
 * first. `quickFill` decides which way it goes; the dialog then calls `fillWork` with the picked
 * target. Both ways call `onUsed` only after the content has been placed.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { modeLabels } from '../formats';
import type { UseButtonProps } from '../plaza/detail/slots';
import { TargetDialog } from './TargetDialog';
import { fillWork, quickFill } from './useWork';
import styles from './using.module.css';

/** Puts a work on a canvas. A prompt goes straight into the open project. */
export function UseButton({ templateId, summary, label, onUsed }: UseButtonProps) {
  const [isAsking, setAsking] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const { title, mode, owned } = summary;

  async function use() {
    setBusy(true);
    const outcome = await quickFill(templateId, summary);
    setBusy(false);
    // `failed` needs nothing here because `quickFill` has already shown a toast, and `busy` means
    // the same work is still being filled in.
    if (outcome === 'filled') onUsed();
    // Compared with `false` itself, which stands for a work that isn't a prompt, or for no open
    // project.
    if (outcome === false) setAsking(true);
  }

  return (
    <>
      <Button loading={isBusy} onClick={use}>
        {label}
      </Button>
      {isAsking && (
        <TargetDialog
          title={mode === 'prompt' ? '填入提示词' : '填入画布'}
          subtitle={
            mode === 'prompt'
              ? '将把该提示词填进所选画布底栏的提示词输入框'
              : '将把该模版的生成节点 + 上游一层参考插入所选画布'
          }
          onCancel={() => setAsking(false)}
          onPick={async target => {
            await fillWork(templateId, summary, target);
            onUsed();
          }}
        >
          <p className={styles.current}>
            {title || '所选模版'}
            <small>
              {mode && `Parlo · ${modeLabels[mode]} · `}
              {owned ? '已拥有' : 'FREE'}
            </small>
          </p>
          <p className="cx-note">完整内容在使用时从云端读取，不会保存到本机</p>
        </TargetDialog>
      )}
    </>
  );
}
