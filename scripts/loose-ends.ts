import { calledFromOutside } from './rooms';

/** A file of the source that is no test, without its comments in `code`. */
export interface Source {
  file: string;
  text: string;
  code: string;
}

/** Exported functions and values that only tests name. */
export function uncalledNames(sources: readonly Source[]): string[] {
  const uses = new Map<string, number>();
  for (const { code } of sources)
    for (const [word] of code.matchAll(/[\w$]+/g)) uses.set(word, (uses.get(word) ?? 0) + 1);
  const mayWait = (file: string, name: string) =>
    file === 'app/outsideNames.ts' || calledFromOutside.includes(name);
  return sources.flatMap(({ file, code }) =>
    [...code.matchAll(/^export (?:async )?(?:function\*?|class|const) (\w+)/gm)]
      .filter(([, name = '']) => uses.get(name) === 1 && !mayWait(file, name))
      .map(
        ([, name]) => `src/${file}: only tests call ${name}. It can go, unless app/outsideNames.ts needs it`,
      ),
  );
}

const declaredEvents = /^( *)(?:export )?interface WindowEvents \{\n(.*?)^\1\}/ms;

/** Window events that nobody sends or nobody hears, unless their comment says that a script outside the studio does. */
export function oneSidedEvents(sources: readonly Source[]): string[] {
  const all = sources.map(({ code }) => code.replace(declaredEvents, '')).join('\n');
  const namesIn = (pattern: RegExp) => [...all.matchAll(pattern)].map(([, name]) => name);
  const sent = new Set(
    namesIn(/(?<!onWindowEvent\(\s*|opensOn: |WindowEvents\[|[hH]eard\()'([\w:-]+)'(?![:(])/g),
  );
  const heard = new Set([
    ...namesIn(/(?:onWindowEvent\(\s*'|opensOn: '|event=")([\w:-]+)/g),
    // The keys of objects: handlers stand in them by the event's name.
    ...namesIn(/[\s{]'?([\w:-]+?)'?(?:\(|: |,$)/gm),
  ]);
  return sources.flatMap(({ file, text }) => {
    const [, indent, members = ''] = declaredEvents.exec(text) ?? [];
    const member = new RegExp(`(?:/\\*\\*((?:(?!\\*/).)*)\\*/\\n)?^${indent}  '?([\\w:-]+)'?: `, 'gms');
    return [...members.matchAll(member)]
      .filter(
        ([, comment = '', name]) =>
          !(sent.has(name) && heard.has(name)) && !comment.includes('outside the studio'),
      )
      .map(
        ([, , name]) =>
          `src/${file}: nobody ${heard.has(name) ? 'sends' : 'hears'} ${name}. If a script outside the studio does, say so there`,
      );
  });
}
