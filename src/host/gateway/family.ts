/*
 * Wires up the gateway's channels in one place. It creates a single gateway and shares it among
 * the handlers that talk to the account site, while the others get just the service they need or
 * nothing but the channels. Registration sends no account call by itself; requests start when a
 * page uses a channel.
 */
import type { ChannelRegistry } from '../channels';
import type { HostServices } from '../services';
import { registerAllowListedProxyHandlers } from './account/allowListedProxy';
import { registerAccountInspectionHandlers } from './account/inspection';
import { registerPaymentHandlers } from './account/payments';
import { registerGatewayAccountProxyHandlers } from './accountProxy';
import { registerGatewayAuthProxyHandlers } from './authProxy';
import { registerCurrentAccountHandlers } from './currentAccount';
import { createGateway } from './gateway';
import { registerGeminiImageHandler } from './geminiImage';
import { registerGenericProxyHandlers } from './genericProxy';
import { registerSmsHandlers } from './signIn/sms';
import { registerWechatOAuthHandler } from './signIn/wechatOAuth';
import { registerWechatScanHandlers } from './signIn/wechatScan';
import { registerSpeechSocketHandlers } from './speech/speechHandlers';

/** Every call that the host makes to the gateway and the account site on a page's behalf. */
export function registerGatewayFamily(channels: ChannelRegistry, services: HostServices): void {
  // The address is passed as a function, so it is read from `services.installation` whenever the
  // gateway asks, not fixed at registration.
  const gateway = createGateway({ address: () => services.installation.accountSite });
  registerGatewayAuthProxyHandlers(channels, gateway);
  registerGatewayAccountProxyHandlers(channels, gateway);
  registerGenericProxyHandlers(channels);
  registerGeminiImageHandler(channels);
  // Also a function, for the same reason: the speech handlers can read the base address when they
  // need it.
  registerSpeechSocketHandlers(channels, () => services.installation.dashScopeBase);
  registerWechatOAuthHandler(channels, gateway, services.desktop);
  registerWechatScanHandlers(channels, gateway);
  registerSmsHandlers(channels, gateway);
  registerAccountInspectionHandlers(channels, gateway);
  registerPaymentHandlers(channels, gateway);
  registerAllowListedProxyHandlers(channels, gateway);
  // Takes the account object from `services` rather than making one, so other holders of that
  // object see the id the page sets.
  registerCurrentAccountHandlers(channels, services.account);
}
