/** What the studio and the sandbox's admin back end sign with. It protects nothing but practice data. */
export const sandboxSigningSecret = 'sandbox-signing-secret';
