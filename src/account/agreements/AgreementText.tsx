import Markdown, { type Components } from 'react-markdown';
import { markdownExtensions } from '@/kit/markdownExtensions';

const components: Components = {
  // The page itself never leaves; where there is a host, it hands new windows to the system's browser.
  a: ({ href, title, children }) => (
    <a href={href} title={title} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  ),
};

export function AgreementText({ text }: { text: string }) {
  return (
    <Markdown remarkPlugins={markdownExtensions} components={components}>
      {text}
    </Markdown>
  );
}
