import { installationAddresses } from '@/common/installation';

/** Users also type the address with a slash or the API's version behind it. */
const baseOf = (endpoint: string | undefined) => endpoint?.trim().replace(/\/+$/, '').replace(/\/v1$/, '');

/** The base address of the maker's gateway: the request's own, else the installation's. */
export function makerBase(endpoint?: string): string {
  return baseOf(endpoint) || installationAddresses().makerGateway;
}

/** The base address of the product's gateway: the request's own, else the installation's. */
export function productBase(endpoint?: string): string {
  return baseOf(endpoint) || installationAddresses().productGateway;
}

/** The base address of the Ark platform: the request's own, else the domestic one. */
export function arkBase(endpoint?: string): string {
  return baseOf(endpoint) || installationAddresses().arkBase;
}
