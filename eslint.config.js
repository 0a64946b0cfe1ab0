import { dirname, relative, resolve } from 'node:path'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

/** The client's programs and where each may not reach: they meet only in bridge/, and the service over HTTP. */
const apart = {
  bridge: ['pages', 'host', 'desktop', 'service'],
  pages: ['host', 'desktop', 'service'],
  host: ['pages', 'service'],
  desktop: ['pages', 'host', 'service', 'bridge'],
  service: ['pages', 'host', 'desktop', 'bridge'],
}
/** The rooms of pages/, each of which imports only from those before it. Every other folder is a module. */
const rooms = ['styles', 'core', 'localdb', 'kit', 'module', 'shell', 'main.ts']
const roomOf = (folder) => (rooms.includes(folder) ? folder : 'module')

/** What speaks against an import, if anything. */
function objection([program, from], [otherProgram, to, ...inside]) {
  if (apart[program]?.includes(otherProgram)) return `${program}/ may not reach into ${otherProgram}/.`
  if (program !== 'pages' || otherProgram !== 'pages' || from === to) return
  if (rooms.indexOf(roomOf(to)) > rooms.indexOf(roomOf(from)))
    return `The order of the rooms is ${rooms.join(', ')}: ${from}/ may not import from ${to}/.`
  if (roomOf(to) === 'module' && inside.join('/') !== 'open.ts')
    return `What others may use of ${to}/ stands in its open.ts.`
}

const order = {
  create({ filename, report }) {
    const place = (file) => relative(import.meta.dirname, file).split(/[\\/]/)
    function check({ source }) {
      const name = String(source?.value ?? '').replace(/^@bridge$/, '@/../bridge/index.ts')
      if (!/^(@\/|\.)/.test(name)) return
      const file = name.startsWith('@')
        ? resolve(import.meta.dirname, 'pages', name.slice(2))
        : resolve(dirname(filename), name)
      const message = objection(place(filename), place(file))
      if (message) report({ node: source, message })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      TSImportType: check,
    }
  },
}

export default ts.config(
  { ignores: ['dist*/**', 'node_modules/**', '.velqa*/**'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'no-undef': 'off',
      'prefer-const': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      // Layout belongs to Prettier.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
      'vue/attributes-order': 'off',
      'vue/require-default-prop': 'off',
      'vue/multi-word-component-names': 'off',
      // Names that other windows and the service know are kept as they are.
      'vue/component-definition-name-casing': 'off',
      'vue/prop-name-casing': 'off',
      'vue/no-v-html': 'error',
    },
  },
  { plugins: { house: { rules: { order } } }, rules: { 'house/order': 'error' } },
)
