/** The people of the sample, by their names there: `me` is the sample account. */
import type { Colleague } from './content'

// biome-ignore format: a path a line
const drawings: Record<Colleague, string> = {
  me: `
    <path fill="#e9c9a8" d="M0 0h64v64H0z"/>
    <g fill="#7a3b22"><path d="M16 30c0-14 7-20 16-20s16 6 16 20c0 10 1 16 3 21H13c2-5 3-11 3-21z"/></g>
    <path fill="#2d5d62" d="M8 66c0-13 10-19 24-19s24 6 24 19z"/>
    <path fill="#f3cdb2" d="M26 38h12v11c0 3-3 5-6 5s-6-2-6-5z"/>
    <ellipse cx="32" cy="29" rx="11" ry="13.5" fill="#f3cdb2"/>
    <g fill="#7a3b22"><path d="M20 29c0-9 4-14 12-14s12 5 12 14c-3-1-6-4-8-8-3 5-9 8-16 8z"/></g>`,
  jonas: `
    <path fill="#b9cbd6" d="M0 0h64v64H0z"/>
    <path fill="#34495c" d="M8 66c0-13 10-19 24-19s24 6 24 19z"/>
    <path fill="#eec3a4" d="M26 38h12v11c0 3-3 5-6 5s-6-2-6-5z"/>
    <ellipse cx="32" cy="29" rx="11" ry="13.5" fill="#eec3a4"/>
    <g fill="#c79a58"><path d="M19 28c-2-11 4-17 13-17 8 0 15 4 13 17-2-2-2-5-3-7-6 1-14 1-19-1-2 2-2 5-4 8z"/><path d="M21 31c1 9 5 13 11 13s10-4 11-13c0 3-3 5-6 5h-10c-3 0-6-2-6-5z" opacity=".85"/></g>`,
  amira: `
    <path fill="#d9c2dc" d="M0 0h64v64H0z"/>
    <g fill="#201a1c"><path d="M17 28c0-13 7-18 15-18s15 5 15 18v22H17z"/><circle cx="32" cy="9" r="6"/></g>
    <path fill="#d7693f" d="M8 66c0-13 10-19 24-19s24 6 24 19z"/>
    <path fill="#b97a52" d="M26 38h12v11c0 3-3 5-6 5s-6-2-6-5z"/>
    <ellipse cx="32" cy="29" rx="11" ry="13.5" fill="#b97a52"/>
    <g fill="#201a1c"><path d="M20.500 29c-1-10 4-14.500 11.500-14.500S44.500 19 43.500 29c-1-6-5-10-11.500-10s-10.500 4-11.500 10z"/></g>`,
  tomasz: `
    <path fill="#c5d6b8" d="M0 0h64v64H0z"/>
    <path fill="#f0ede6" d="M8 66c0-13 10-19 24-19s24 6 24 19z"/>
    <path fill="#7b4a30" d="M26 38h12v11c0 3-3 5-6 5s-6-2-6-5z"/>
    <ellipse cx="32" cy="29" rx="11" ry="13.5" fill="#7b4a30"/>
    <g fill="#17120f"><path d="M19.500 27c-1.500-11 4-16.500 12.500-16.500S46 16 44.500 27c-1-4-2-6-4-7.500-5-1.500-12-1.500-17 0-2 1.500-3 3.500-4 7.500z"/></g><g fill="none" stroke="#2b2320" stroke-width="1.400"><circle cx="27" cy="30" r="3.600"/><circle cx="37" cy="30" r="3.600"/><path d="M30.600 30h2.800"/></g>`,
}

export const faces = Object.entries(drawings).map(([name, drawing]) => ({
  fileName: `${name}.png`,
  svg: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">${drawing}</svg>`,
}))
