import type { ElementContent } from 'hast';
import type { ComponentProps } from 'react';
import type { Components, ExtraProps } from 'react-markdown';
import { openWebLink } from '@/platform/openLink';
import { CodeBlockHeader } from './CodeBlockHeader';
import styles from './markdown.module.css';
import { PromptCard } from './PromptCard';
import { parsePromptFenceTitle } from './promptFence';
import { RemotePicture } from './RemotePicture';

function elementText(node: ElementContent): string {
  if (node.type === 'text') return node.value;
  return node.type === 'element' ? node.children.map(elementText).join('') : '';
}

function Fence({ node, children, isWriting }: ComponentProps<'pre'> & ExtraProps & { isWriting: boolean }) {
  const [code] = node?.children ?? [];
  if (code?.type !== 'element') return <pre>{children}</pre>;
  const language = /language-(\S+)/.exec([code.properties.className].flat().join(' '))?.[1];
  if (!language) return <pre>{children}</pre>;
  const text = elementText(code).replace(/\n$/, '');
  if (language === 'prompt') {
    const title = parsePromptFenceTitle(code.data?.meta ?? undefined);
    return <PromptCard title={title} body={text} isWriting={isWriting} />;
  }
  return (
    <div className={styles.code}>
      <CodeBlockHeader language={language} code={text} />
      <pre>{children}</pre>
    </div>
  );
}

const shared: Components = {
  a: ({ href, children }) =>
    href ? (
      <a
        href={href}
        title={href}
        target="_blank"
        rel="noopener noreferrer"
        onClick={event => {
          event.preventDefault();
          void openWebLink(href);
        }}
      >
        {children}
      </a>
    ) : (
      children
    ),
  img: ({ src, alt }) => <RemotePicture address={src} name={alt} />,
  table: ({ children }) => (
    <div className={styles.table}>
      <table>{children}</table>
    </div>
  ),
};

/** The components for an answer's markdown. */
export const chatMarkdownComponents: Components = {
  ...shared,
  pre: given => <Fence {...given} isWriting={false} />,
};

/** The components for a block that is still being written. */
export const writingMarkdownComponents: Components = {
  ...shared,
  pre: given => <Fence {...given} isWriting />,
};
