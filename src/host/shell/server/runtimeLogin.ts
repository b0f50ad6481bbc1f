export const cookieNameOf = (cookie: string): string => (cookie.split('=', 1)[0] ?? '').trim();

/** The cookies with which the runtime knows its user. They stay here: its page needs none of them. */
export function createRuntimeLogin() {
  let current: { address: string; cookies: Promise<Map<string, string>> } | undefined;

  async function enter(address: string) {
    const answer = await fetch(address, { redirect: 'manual' });
    await answer.body?.cancel();
    const pairs = answer.headers.getSetCookie().map(set => (set.split(';', 1)[0] ?? '').split('='));
    return new Map(pairs.map(([name = '', ...value]) => [name.trim(), value.join('=')]));
  }

  return (address: string): Promise<Map<string, string>> => {
    if (current?.address !== address) {
      const cookies = enter(address);
      current = { address, cookies };
      cookies.catch(() => {
        current = undefined;
      });
    }
    return current.cookies;
  };
}
