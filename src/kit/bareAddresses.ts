/** Takes a character code, null at the text's end, and answers the next state. */
type State = (code: number | null) => State | undefined;

interface Effects {
  enter(type: string): void;
  exit(type: string): void;
  consume(code: number | null): void;
  /** Reads on without taking anything: what follows begins at the same place. */
  check(part: { tokenize(effects: Effects, ok: State): State }, ok: State, nok: State): State;
}

interface Reader {
  events: [way: string, token: { type: string; _balanced?: boolean }][];
}

const end = /[\s<，。、；：！？（）《》「」『』【】“”‘’…—]/;
/** Words may follow a host at once, as in "打开www.a.test看看". Marks at the end belong to the sentence. */
const address =
  /^(?:https?:\/\/|www\.)(?:[\w.:@%-]+|[^/?#]+)(?:[/?#](?:\([^()]*\)|[^()])*)?(?<![.,:;!?'"*_~])/i;

const beginnings = ['http://', 'https://', 'www.'];
const mayBegin = (text: string) => beginnings.some(given => given.startsWith(text) || text.startsWith(given));

/** `take` tells whether to read on. The next end may be far, as in data without any blank. */
const readAhead = (take: (letter: string) => boolean) => ({
  tokenize(effects: Effects, ok: State): State {
    effects.enter('data');
    const read: State = code => {
      const letter = code === null || code < 0 ? ' ' : String.fromCharCode(code);
      if (end.test(letter) || !take(letter)) {
        effects.exit('data');
        return ok(code);
      }
      effects.consume(code);
      return read;
    };
    return read;
  },
});

function tokenize(this: Reader, effects: Effects, ok: State, nok: State): State {
  let text = '';
  const isInLabel = () => this.events.some(([, token]) => token.type === 'labelLink' && !token._balanced);
  const begin: State = code => {
    let left = address.exec(text)?.[0].length ?? 0;
    if (left === 0) return nok(code);
    const type = /^w/i.test(text) ? 'literalAutolinkWww' : 'literalAutolinkHttp';
    effects.enter('literalAutolink');
    effects.enter(type);
    const take: State = code => {
      if (left-- > 0) {
        effects.consume(code);
        return take;
      }
      effects.exit(type);
      effects.exit('literalAutolink');
      return ok(code);
    };
    return take(code);
  };
  return effects.check(
    readAhead(letter => {
      text += letter;
      // Behind "http" or "www." is time enough for the look back.
      return mayBegin(text.slice(0, 8).toLowerCase()) && !(text.length === 4 && isInLabel());
    }),
    begin,
    nok,
  );
}

const construct = {
  tokenize,
  previous: (code: number | null) => code === null || !/[a-z\d]/i.test(String.fromCharCode(code)),
};

/**
 * Addresses in a text, for the parser of Markdown. Its own end at the next blank, and in Chinese there is none:
 * "见 https://a.test，谢谢".
 */
export const bareAddresses = {
  disable: { null: ['protocolAutolink', 'wwwAutolink'] },
  text: Object.fromEntries([...'HWhw'].map(letter => [letter.charCodeAt(0), construct])),
};
