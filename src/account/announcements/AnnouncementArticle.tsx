import { Copy } from 'lucide-react';
import { useMemo } from 'react';
import Markdown, { type Components, type ExtraProps } from 'react-markdown';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { markdownExtensions } from '@/kit/markdownExtensions';
import { openWebLink, webLinkOf } from '@/platform/openLink';
import { announcementToMarkdown } from './announcementToMarkdown';
import styles from './article.module.css';

function blockText({ node }: ExtraProps): string {
  const [code] = node?.children ?? [];
  const [text] = code?.type === 'element' ? code.children : [];
  return text?.type === 'text' ? text.value : '';
}

const componentsFor = (onImage: (address: string) => void): Components => ({
  a: ({ href, children }) =>
    href ? (
      <a
        href={href}
        onClick={event => {
          event.preventDefault();
          openWebLink(href);
        }}
      >
        {children}
      </a>
    ) : (
      children
    ),
  // Drawn from its text, so that the code inside doesn't become a chip.
  pre: block => <pre>{blockText(block)}</pre>,
  code: ({ children }) => (
    <button
      type="button"
      className={styles.copy}
      title="点击复制"
      onClick={() => copyWithToast(String(children), `已复制：${children}`)}
    >
      {children} <Copy size={10} aria-hidden />
    </button>
  ),
  img: ({ src, alt }) =>
    src && (
      <button type="button" className={styles.picture} aria-label="查看大图" onClick={() => onImage(src)}>
        <img src={src} alt={alt} />
      </button>
    ),
});

/** An announcement's text. It comes from outside: its HTML is dropped, and only web addresses stay. */
export function AnnouncementArticle({
  content,
  onImage,
}: {
  content: string;
  onImage(address: string): void;
}) {
  const components = useMemo(() => componentsFor(onImage), [onImage]);
  return (
    <article className={styles.article} data-testid="amk-article">
      <Markdown skipHtml remarkPlugins={markdownExtensions} urlTransform={webLinkOf} components={components}>
        {announcementToMarkdown(content ?? '')}
      </Markdown>
    </article>
  );
}
