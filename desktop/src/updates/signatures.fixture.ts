import type { PinnedKey } from './openpgp-signature.ts';

// Made once with gpg; the secret keys were thrown away.

export const RELEASE_KEY: PinnedKey = {
  label: 'trial releases',
  fingerprint: '547E B9D8 091C B64E 34B3  1AF0 AEA4 85F1 A058 948A',
  armoredPublicKey: `-----BEGIN PGP PUBLIC KEY BLOCK-----

mDMEazgHaBYJKwYBBAHaRw8BAQdAHqFfe6J5F4ZkwNQqu3qFx00gCAwqYkUo0fxs
k5xNwVi0F0RVREFyaXZhIHRyaWFsIHJlbGVhc2VziJAEExYIADgWIQRUfrnYCRy2
TjSzGvCupIXxoFiUigUCazgHaAIbAwULCQgHAgYVCgkICwIEFgIDAQIeAQIXgAAK
CRCupIXxoFiUigvRAP9Ddgh2nZgDxpKqRBzys4ew9bZ7ls3qG99xh+UPsgGrEQEA
0ORKkHRqCFde7TKaHzBpDyKmWm1PXWjCUDzj9b8AVQw=
=ymCC
-----END PGP PUBLIC KEY BLOCK-----
`,
};

/** What all of these sign. */
export const SIGNED_TEXT = 'd1d5a0d98f29160be110c0fbd704549b1877e4705ac6be35a90f6ecc69bb5a11';

/** Its R begins with a zero byte, which the signature leaves out. */
export const SIGNATURE = `-----BEGIN PGP SIGNATURE-----

iHQEABYIAB0WIQRUfrnYCRy2TjSzGvCupIXxoFiUigUCazg+EQAKCRCupIXxoFiU
iqKlAPi6te/Pd1+D/3+Ux7Ft/QcXElPQSmzVKfc5Xrn6Xd6RAP9rw2SKTLX1CWJ6
6PvaD4EDoduebYz2QNXquKESsHSRBA==
=M9t9
-----END PGP SIGNATURE-----
`;

/** Others of the same text. */
export const OTHER_SIGNATURES = {
  /** For one day from 2 January 2027 on. */
  expiring: `-----BEGIN PGP SIGNATURE-----

iHsEABYIACMWIQRUfrnYCRy2TjSzGvCupIXxoFiUigUCazg+AAWDAAFRgAAKCRCu
pIXxoFiUim3kAP9DuEV2fhnqdshGIyqPhoa3mCWra1uts0HJJhc474ReAQD/TWVY
RKY9YGh+YrO7pBCG7EitusWXlZZClpSzoybgVQw=
=M51i
-----END PGP SIGNATURE-----
`,
  ofText: `-----BEGIN PGP SIGNATURE-----

iHUEARYIAB0WIQRUfrnYCRy2TjSzGvCupIXxoFiUigUCazg+AAAKCRCupIXxoFiU
isIJAQCHAo6ex9XWdZsidfiy6QACQLDz77LYENMwtigAAwbuNwD9HEtyZj1pnFiH
Xoi0K8DCTft5Wnv2jbUChs7HE7tq9gQ=
=+N2D
-----END PGP SIGNATURE-----
`,
};
