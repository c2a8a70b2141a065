/** Made by `contract-types.mjs` when the page is built. */
declare module 'virtual:contract-types' {
  const types: import('./schema').ContractTypes
  export default types
}
