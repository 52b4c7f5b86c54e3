/**
 * Words two kinds of schema trouble: a definition that cannot be used, and arguments that do not
 * fit a definition. The first kind are whole sentences, and {reason} in the tool message follows a
 * full stop, so it needs a complete sentence too. The argument messages begin with {loc} and have
 * no closing full stop, which lets them be joined or listed: a {loc} of `count` and a {type} of
 * `integer` give "count must be of type integer". The length text says "at most", so a string of
 * exactly {max} characters has to pass for the wording to be true.
 */
export default {
  'schema.limit': 'The schema is too deep or too large to check.',
  'schema.invalidDefinition': 'The schema is not a valid definition.',
  'schema.unsupported': 'The schema uses the unsupported keyword {keyword}.',
  'schema.conflict': 'Two of its constraints cannot be merged safely.',
  'schema.objectRoot': 'The root of the schema, and each branch there, must describe an object.',
  'schema.toolDefinition': 'The parameters of the tool {name} cannot be sent to the model (at {path}). {reason}',
  'schema.choiceHint':
    'The arguments must take one of several forms ({keyword}); the fields that each form requires: {groups}',
  'schema.forbidden': '{loc} is not allowed',
  'schema.expectedType': '{loc} must be of type {type}',
  'schema.enumValue': '{loc} must be one of {values}',
  'schema.maxLength': '{loc} must be at most {max} characters long',
  'schema.anyOf': '{loc} must match at least one of the allowed forms',
  'schema.oneOf': '{loc} must match exactly one of the allowed forms',
  'schema.required': '{loc} is missing the required field {field}',
} as const;
