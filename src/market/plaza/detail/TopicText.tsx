/*
 * Cuts a text at the topics that the parser finds and puts it together again, with the stretches
 * between them left as written.
 */
import { Fragment } from 'react';
import type { MktTopic } from '../../records';
import { normalizeTopicName, parseTopicTokens, type TopicLimits } from '../../topics';
import styles from './detail.module.css';

interface TopicTextProps {
  text: string;
  tags?: readonly MktTopic[];
  limits: TopicLimits;
  /** Is given the topic's id as text. */
  onTagClick?(id: string): void;
}

/** A description with its topics marked. Those that filter the plaza are links. */
export function TopicText({ text, tags = [], limits, onTagClick }: TopicTextProps) {
  const { tokens } = parseTopicTokens(text, limits);
  // How far the text has been rendered. One token from 3 to 5 gives slice(0, 3), slice(3, 5) and,
  // after the loop, slice(5). This relies on tokens that come in order and don't overlap.
  let shownTo = 0;
  const pieces = tokens.map(({ start, end, name, overLimit }) => {
    const before = text.slice(shownTo, start);
    shownTo = end;
    const written = text.slice(start, end);
    const tag = tags.find(one => normalizeTopicName(one.name) === normalizeTopicName(name));
    // A topic is a link only if it is within the limits, a handler exists and its tag is an active
    // preset. A missing `is_active` counts as active.
    const isLink = !overLimit && onTagClick && tag?.status === 'preset' && tag.is_active !== false;
    return (
      <Fragment key={start}>
        {before}
        {isLink ? (
          <button type="button" className={styles.topicLink} onClick={() => onTagClick(String(tag.id))}>
            {written}
          </button>
        ) : (
          <span className={overLimit ? 'ps-topic ps-topic--over' : 'ps-topic'}>{written}</span>
        )}
      </Fragment>
    );
  });
  return (
    <p className={styles.text}>
      {pieces}
      {text.slice(shownTo)}
    </p>
  );
}
