import { memo, useState } from 'react';
import Markdown from 'react-markdown';
import rehypeHighlight from 'rehype-highlight';
import { markdownExtensions } from '@/kit/markdownExtensions';
import { webLinkOf } from '@/platform/openLink';
import { ErrorBoundary } from '../errorBoundaries';
import { type CutText, cutIntoBlocks, isOnePiece } from './cutIntoBlocks';
import styles from './markdown.module.css';
import { chatMarkdownComponents, writingMarkdownComponents } from './markdownComponents';

// Made once: it registers all its languages each time, and every block would make one.
const colour = rehypeHighlight();
const colouring = [() => colour];

/** Only web addresses stay, HTML shows as text, and nothing loads by itself: a model may have been told what to write. */
const Block = memo(function Block({ text, isWriting }: { text: string; isWriting: boolean }) {
  return (
    <Markdown
      remarkPlugins={markdownExtensions}
      rehypePlugins={isWriting ? undefined : colouring}
      urlTransform={webLinkOf}
      components={isWriting ? writingMarkdownComponents : chatMarkdownComponents}
    >
      {text}
    </Markdown>
  );
});

/** Remembers the last cut of a text that grows. */
function createCutter() {
  let last: CutText | undefined;
  return (text: string): CutText => {
    last = cutIntoBlocks(text, last);
    return last;
  };
}

function Blocks({ content, isWriting }: { content: string; isWriting: boolean }) {
  const [cut] = useState(createCutter);
  const { text, blocks, isTangled } = cut(content);
  if (isTangled) return <p className={styles.plain}>{content}</p>;
  const pieces = !isWriting && isOnePiece(text) ? [text] : blocks;
  return pieces.map((block, place) => (
    <Block key={place} text={block} isWriting={isWriting && place === pieces.length - 1} />
  ));
}

interface ChatMarkdownProps {
  content: string;
  /** What the user has written shows as it was typed. */
  isUser?: boolean;
  /** More of it is on its way. */
  isWriting?: boolean;
}

/** The text of a message. */
export function ChatMarkdown({ content, isUser = false, isWriting = false }: ChatMarkdownProps) {
  const plain = <p className={styles.plain}>{content}</p>;
  if (isUser) return plain;
  return (
    <div className={styles.markdown} data-writing={isWriting}>
      <ErrorBoundary fallback={plain}>
        <Blocks content={content} isWriting={isWriting} />
      </ErrorBoundary>
    </div>
  );
}
