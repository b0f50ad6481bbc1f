import type { ReactNode } from 'react';
import { openWebLink } from './openLink';

/** Chinese text goes on after an address without a space, and the sentence's punctuation is no part of it. */
const webAddress = /(https?:\/\/[\w\-.~:/?#[\]@!$&'()*+,;=%]*[\w\-~/#@$&*+=%])/i;

/** A text in which every web address is a link that opens outside the studio. */
export function linkifyText(text: string): ReactNode[] {
  return text.split(webAddress).flatMap<ReactNode>((piece, index) => {
    if (index % 2 === 0) return piece || [];
    return (
      <a
        key={index}
        href={piece}
        onClick={event => {
          event.preventDefault();
          openWebLink(piece);
        }}
      >
        {piece}
      </a>
    );
  });
}
