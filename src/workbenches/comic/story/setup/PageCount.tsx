import { useState } from 'react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextField } from '@/kit/controls/TextField';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { changeComicMeta, maxPageCount, setPageCount } from '../../editor/projectEdits';
import styles from './setup.module.css';

const modes = [
  { value: 'auto', label: '自动' },
  { value: 'custom', label: '自定义' },
] as const;
const usualCount = 6;
/** More pages seldom fit into one answer of the text model. */
const safeCount = 12;

export function PageCount() {
  const { nodeId } = useComicWorkbench();
  const mode = useComic(({ meta }) => meta.pagesMode);
  const count = useComic(({ meta }) => meta.pageCount ?? usualCount);
  const advice = useComic(({ meta }) =>
    meta.workMode === 'long' ? '建议多分几章' : '建议切换长篇模式，分章生成',
  );
  const [typed, setTyped] = useState<string>();

  function commit() {
    // Emptied, it shows its former value again.
    if (typed?.trim()) setPageCount(nodeId, typed);
    setTyped(undefined);
  }

  return (
    <section>
      <h3>页数</h3>
      <div className={`cx-row ${styles.count}`}>
        <SegmentedControl
          aria-label="页数"
          size="sm"
          value={mode}
          options={modes}
          onChange={pagesMode => changeComicMeta(nodeId, { pagesMode, pageCount: count })}
        />
        {mode === 'custom' && (
          <TextField
            type="number"
            aria-label="自定义页数"
            min={1}
            max={maxPageCount}
            suffix="页"
            value={typed ?? String(count)}
            onChange={setTyped}
            onBlur={commit}
            onKeyDown={({ key }) => key === 'Enter' && commit()}
          />
        )}
      </div>
      {mode === 'custom' && count > safeCount && (
        <p className={`cx-note ${styles.note}`}>
          一次约能得到 {safeCount} 页。页数更多时，{advice}。
        </p>
      )}
    </section>
  );
}
