import { lookup } from 'node:dns';
import { isIP, type LookupFunction } from 'node:net';
import ipaddr from 'ipaddr.js';
import { type Installation, pageAddresses } from '../installation';
import type { AddressRoad } from './requestWithRedirects';

/** An address that leads where no document may send the host. Its message is for the user. */
export class RefusedAddress extends Error {
  override name = 'RefusedAddress';
}

/** Many proxy programs answer every name with an address from here, and take the request from there. */
const proxyRange = ipaddr.IPv4.parseCIDR('198.18.0.0/15');

function isPublic(address: string, { isResolved }: { isResolved: boolean }): boolean {
  const parsed = ipaddr.process(address);
  if (parsed.range() === 'unicast') return true;
  return isResolved && parsed instanceof ipaddr.IPv4 && parsed.match(proxyRange);
}

/** The services of this installation, which may stand on this machine or in the user's own network. */
function ownOrigins(installation: Installation): Set<string> {
  const { upstreamNames: _names, practiceAccount: _account, ...addresses } = pageAddresses(installation);
  const texts = [...Object.values(addresses), installation.objectStorage, installation.sharePages];
  return new Set(texts.flatMap(text => (text && URL.canParse(text) ? new URL(text).origin : [])));
}

/**
 * The way to addresses that somebody else has written, in a project or on a page: to public ones only, and never into
 * the local network. Names are checked as they are connected, so that no second answer leads elsewhere. `what` begins
 * the messages.
 */
export function createPublicRoad(installation: Installation, what: string): (url: URL) => AddressRoad {
  const own = ownOrigins(installation);
  const inside = (host: string) =>
    new RefusedAddress(`${what}目标解析到私网、回环、链路本地或保留地址：${host}`);

  const checkedLookup: LookupFunction = (hostname, options, done) =>
    lookup(hostname, { ...options, all: true }, (error, found) => {
      const [first] = found ?? [];
      if (error) done(error, '');
      else if (!first) done(new RefusedAddress(`域名未解析到 IP：${hostname}`), '');
      else if (!found.every(({ address }) => isPublic(address, { isResolved: true })))
        done(inside(hostname), '');
      else if (options.all) done(null, found);
      else done(null, first.address, first.family);
    });

  return url => {
    if (!/^https?:$/.test(url.protocol))
      throw new RefusedAddress(`不支持的${what}协议：${url.protocol.replace(/:$/, '')}`);
    if (url.username || url.password) throw new RefusedAddress(`${what} URL 不允许包含用户名或密码`);
    if (own.has(url.origin)) return {};
    const host = url.hostname.replace(/^\[|\]$/g, '').toLowerCase();
    if (/(^|\.)localhost\.?$/.test(host))
      throw new RefusedAddress(`${what}目标不允许使用 localhost：${host}`);
    // Numeric addresses aren't looked up, so they are checked here.
    if (isIP(host) && !isPublic(host, { isResolved: false })) throw inside(host);
    return { lookup: checkedLookup };
  };
}
