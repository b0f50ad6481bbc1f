import { decodeAssetText } from '@/common/assetUrl';

const fundActions = /^\/api\/user\/(trade(\/|$)|.*(withdraw|payout|cash_?out|transfer))/;

/**
 * Whether a POST to this address would move the user's money: withdrawals, transfers, and every write to the trade
 * wallet. Those are made on the account site only. An unusual spelling of the path hides nothing.
 */
export function isFundPath(address: string): boolean {
  if (!URL.canParse(address)) return false;
  let path = new URL(address).pathname;
  for (let next = decodeAssetText(path); next !== path; next = decodeAssetText(path)) path = next;
  // Decoding may have brought up new "." and ".." segments and backslashes.
  const plain = new URL(path.replace(/[\\/]+/g, '/').replace(/[?#]/g, '_'), 'http://path').pathname;
  return fundActions.test(plain.toLowerCase());
}
