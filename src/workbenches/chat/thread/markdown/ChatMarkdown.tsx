import { memo, useState } from 'react';
import Markdown from 'react-markdown';
import rehypeHighlight from 'rehype-highlight';
import { markdownExtensions } from '@/kit/markdownExtensions';
import { webLinkOf } from '@/platform/openLink';
import { ErrorBoundary } from '../errorBoundaries';
import { type CutText, cutIntoBlocks, isOnePiece } from './cutIntoBlocks';
import styles from './markdown.module.css';
import { chatMarkdownComponents, writingMarkdownComponents } from './markdownComponents';

// Created once and shared: each instance registers all its languages.
const colour = rehypeHighlight();
const colouring = [() => colour];

/**
 * Draws a block of markdown. Only links to web addresses work, HTML is shown as text, and nothing is loaded by itself:
 * somebody may have told the model what to write.
 */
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

/** Cuts a growing text into blocks, starting from the previous result. */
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
  /** Whether the user has written the text, which is then shown as typed. */
  isUser?: boolean;
  /** Whether the text is still being written. */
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
