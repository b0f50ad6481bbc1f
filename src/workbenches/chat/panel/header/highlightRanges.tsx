import { Fragment } from 'react';
import type { MarkedRange } from './searchConversations';

/** The text with each range marked. */
export const highlightRanges = (text: string, ranges: readonly MarkedRange[]) => (
  <>
    {ranges.map(([start, end], index) => (
      <Fragment key={start}>
        {text.slice(ranges[index - 1]?.[1] ?? 0, start)}
        <mark>{text.slice(start, end)}</mark>
      </Fragment>
    ))}
    {text.slice(ranges.at(-1)?.[1] ?? 0)}
  </>
);
