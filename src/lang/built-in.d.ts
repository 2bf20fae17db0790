/** The built-in dictionary, made from the tables in `phrases/`. */
declare module 'virtual:phrases' {
  const texts: Readonly<Record<string, string>>
  export default texts
}
