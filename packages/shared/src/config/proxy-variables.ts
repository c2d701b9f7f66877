/** All names by which programs look for their proxy. */
export const PROXY_VARIABLES = ['HTTP_PROXY', 'HTTPS_PROXY', 'NO_PROXY'].flatMap((name) => [
  name,
  name.toLowerCase(),
])

/** Gives a running engine other values of these variables; an empty one is none. */
export const SET_PROXY_METHOD = 'lumet/setProxy'
