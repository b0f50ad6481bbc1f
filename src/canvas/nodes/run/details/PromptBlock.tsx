import { Check, Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { parseMentions, readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { IconButton } from '@/kit/controls/IconButton';
import { type RunRecord, useCopy } from '../runFacts';
import styles from './details.module.css';
import { typedPrompt } from './recipe';

/** An at sign that names nothing is ordinary text. */
function withMentionChips(prompt: string, knownNames: string[]): ReactNode[] {
  const pieces: ReactNode[] = [];
  let done = 0;
  for (const { start, end, fullMatch, name, assetId } of parseMentions(prompt)) {
    if (!assetId && !knownNames.includes(name)) continue;
    pieces.push(
      readablePromptText(prompt.slice(done, start)),
      <mark key={start}>{readablePromptText(fullMatch)}</mark>,
    );
    done = end;
  }
  return [...pieces, readablePromptText(prompt.slice(done))];
}

export function PromptBlock({ run }: { run: RunRecord }) {
  const [isCopied, copy] = useCopy();
  const prompt = typedPrompt(run);
  if (!prompt) return run.status === 'error' ? null : <p className={styles.noPrompt}>暂无提示词记录。</p>;
  const title = isCopied ? '提示词已复制' : '复制提示词';
  const names = (run.mentionedAssets ?? []).map(({ name }) => name);
  return (
    <div className={styles.prompt}>
      <p>{withMentionChips(prompt, names)}</p>
      <IconButton size="sm" label={title} title={title} onClick={() => copy(readablePromptText(prompt))}>
        {isCopied ? <Check size={14} /> : <Copy size={14} />}
      </IconButton>
    </div>
  );
}
