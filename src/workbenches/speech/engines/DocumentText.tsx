import type { ReactNode } from 'react';
import { type SpeechDocument, useSpeechDocument } from '../stores/speechDocument';

/** What shows the script of a page: with every key only this is drawn anew. */
export const DocumentText = <Doc extends { text: string }>({
  document,
  children,
}: {
  document: SpeechDocument<Doc>;
  children(text: string): ReactNode;
}) => children(useSpeechDocument(document, doc => doc.text));
