export type ApiProvider = 'parlo' | 'tavrel' | 'volcengine' | 'alibaba' | 'jimeng';

/** The keys, endpoints and account values that generation and settings read. `useApiConfig` holds them. */
export interface ApiConfig {
  tavrelApiKey: string;
  tavrelApiEndpoint: string;
  tavrelAccountId: string;
  tavrelSystemToken: string;
  parloApiKey: string;
  parloEndpoint: string;
  volcengineApiKey: string;
  volcengineApiEndpoint: string;
  alibabaCloudApiKey: string;
  jimengSessionId: string;
  soraApiKey: string;
  storageRootPath: string;
  currentApiProvider: ApiProvider;
}
