import { type KeyboardEvent, useMemo } from 'react';
import { PromptField } from '@/console/prompt/field/PromptField';
import { isComposingKey } from '@/kit/keys';
import { referenceItems, tokenizeReferenceMentions } from '../request/mentions';
import styles from './composer.module.css';
import type { useRetouchWork } from './useRetouchWork';

const none: readonly never[] = [];

/** The first Escape leaves the field. Only the next one closes the panel. */
function leaveOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || isComposingKey(event)) return;
  event.stopPropagation();
  (document.activeElement as HTMLElement | null)?.blur();
}

/** The words for the model, which may mention the references. */
export function PromptBlock({ work }: { work: ReturnType<typeof useRetouchWork> }) {
  const { prompt, referenceImages } = work;
  const tokens = useMemo(
    () => tokenizeReferenceMentions(prompt, referenceImages.length),
    [prompt, referenceImages.length],
  );
  const canvasItems = useMemo(() => referenceItems(referenceImages), [referenceImages]);
  return (
    <section className={`cx-stack ${styles.block}`}>
      <header>
        <span>修图说明</span>
        {work.promptBefore !== undefined && (
          <button type="button" className={styles.link} onClick={work.undoPolish}>
            撤销润色
          </button>
        )}
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only takes a key that the field leaves over */}
      <div className={styles.prompt} onKeyDown={leaveOnEscape}>
        <PromptField
          label="修图提示词（可选）"
          placeholder="补充说明怎么改，例如：把窗户换成木门（不填则按画布标注意图精修）"
          prompt={prompt}
          tokens={tokens}
          mentions={{
            assets: none,
            canvasItems,
            canvasBadge: '参考图',
            emptyText: '还没有参考图，可点上方「+」添加',
            write: name => `@${name}`,
          }}
          onChange={work.setPrompt}
        />
      </div>
    </section>
  );
}
