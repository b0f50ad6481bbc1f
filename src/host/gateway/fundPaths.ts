const fundActions = /^\/api\/user\/(trade(\/|$)|.*(withdraw|payout|cash_?out|transfer))/;

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

/**
 * Whether a POST to this address would move the user's money: withdrawals, transfers, and every write to the trade
 * wallet. Those are made on the account site only. An unusual spelling of the path hides nothing.
 */
export function isFundPath(address: string): boolean {
  if (!URL.canParse(address)) return false;
  let path = new URL(address).pathname;
  for (let next = decoded(path); next !== path; next = decoded(path)) path = next;
  // Decoding may have brought up new "." and ".." segments and backslashes.
  const plain = new URL(path.replace(/[\\/]+/g, '/').replace(/[?#]/g, '_'), 'http://path').pathname;
  return fundActions.test(plain.toLowerCase());
}
