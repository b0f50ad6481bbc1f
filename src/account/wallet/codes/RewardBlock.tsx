/*
 * Renders one piece of a reward by its type: text with a copy button, a small note, or a poster
 * that can be saved. A type it doesn't know renders nothing, so a new kind from the site leaves
 * the rest of the reward intact.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { useFlash } from '@/kit/useFlash';
import { writeClipboard } from '@/kit/writeClipboard';
import styles from './codes.module.css';
import { savePoster } from './savePoster';
import type { RewardContent } from './secretCodeApi';

/**
 * Passed to both the toast and the button's changed label.
 */
const copiedMs = 1500;

export function RewardBlock({ block }: { block: RewardContent }) {
  switch (block.type) {
    case 'text':
      return <TextBlock {...block} />;
    case 'text_note':
    case 'image_note':
      return <small>{block.text}</small>;
    case 'image':
      return <PosterBlock {...block} />;
    default:
      return null;
  }
}

function TextBlock({ label, text = '' }: RewardContent) {
  const [isCopied, showCopied] = useFlash(copiedMs);
  async function copy() {
    try {
      // Awaited before any sign of success; a refused clipboard goes to the catch, which asks the
      // user to copy by hand.
      await writeClipboard(text);
      toast.success('已复制', copiedMs);
      showCopied();
    } catch {
      toast.error('复制失败,请手动复制');
    }
  }
  return (
    <>
      {label && <small>{label}</small>}
      <div className={styles.text}>
        <p>{text}</p>
        <Button variant="secondary" size="sm" onClick={copy}>
          {isCopied ? '已复制' : '复制'}
        </Button>
      </div>
    </>
  );
}

function PosterBlock({ label, image }: RewardContent) {
  const [failed, setFailed] = useState(false);
  // A picture that fails to load takes its label and save button with it. The flag isn't reset if
  // the image prop changes later.
  if (!image || failed) return null;
  return (
    <>
      {label && <small>{label}</small>}
      <img src={image} alt={label || '奖励海报'} onError={() => setFailed(true)} />
      <Button variant="secondary" onClick={() => savePoster(image)}>
        保存图片
      </Button>
    </>
  );
}
